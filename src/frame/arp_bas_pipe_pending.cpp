#include "frame/arp_bas_pipe.h"

#include "context.h"

uint32_t ARP_PIPE_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PIPE_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_PipeProc(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_SH_DISPATCH_ProcPipeMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

uint32_t ARP_PIPE_LLA_OpenPipe(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PIPE_LLA_ClosePipe(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PIPE_GetLLAPipeId(ARP_COMP_CB *ctx)
{
    return ctx->pipe->SendPipeStatus == ARP_LLA_PIPE_READY ? ctx->pipe->SendPipeId : ARP_PIPE_NONE;
}

uint32_t ARP_PIPE_IS_LLAPipeOpened(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PIPE_LDM_ClosePipe(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PIPE_LDM_DeletePipe(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PIPE_CloseAllPipe(ARP_COMP_CB *) {}

uint32_t ARP_MNT_GetPipeStat(ARP_TextWriter &, ARP_INNER_DATA_QRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MNT_GetLlaPipeInfo(ARP_TextWriter &, ARP_INNER_DATA_QRY *, ARP_COMP_CB *)
{
    return 0;
}
