#include <algorithm>
#include <memory>
#include <set>
#include <vector>

#include "board.h"

namespace {

struct Job {
    uint32_t number, type;
    uintptr_t argument;
};

struct JobLibrary {
    ZEL_JOB_SEND send;
    ZEL_JOB_PROC process;
    ARP_COMP_CB *ctx;
    std::set<uint32_t> types;
    std::vector<Job> ready;  // oldest first
    bool wakeUpUnderWay = false;

    void WakeUp()
    {
        if (!ready.empty() && !wakeUpUnderWay) {
            wakeUpUnderWay = send(ctx) == 0;
        }
    }
};

struct JobLibraries {
    explicit JobLibraries(board::Instance &instance)
    {
        instance.AtDestruction([this](std::vector<std::string> &left) {
            if (!libraries.empty()) {
                left.push_back("the job library");
            }
            libraries.clear();
        });
    }

    std::map<uintptr_t, JobLibrary> libraries;
    uintptr_t lastLibrary = 0;
    uint32_t lastJob = 0;
};

JobLibrary *Find(uintptr_t library)
{
    auto &libraries = board::Here().Part<JobLibraries>().libraries;
    const auto found = libraries.find(library);
    return found == libraries.end() ? nullptr : &found->second;
}

}  // namespace

uint32_t ZEL_JOB_Init2(uint32_t memHandle, uint8_t partition, uint32_t one, ZEL_JOB_SEND send, ARP_COMP_CB *ctx,
                       uint32_t allOnes, ZEL_JOB_PROC process, uintptr_t *library)
{
    *library = 0;
    if (board::Refused("ZEL_JOB_Init2", memHandle)) {
        return 1;
    }
    JobLibraries &all = board::Here().Part<JobLibraries>();
    *library = ++all.lastLibrary;
    all.libraries[*library] = {send, process, ctx};
    return 0;
}

uint32_t ZEL_JOB_RegisterType(uintptr_t library, uint32_t type, uint32_t attribute)
{
    JobLibrary *found = Find(library);
    if (found == nullptr || board::Refused("ZEL_JOB_RegisterType", type)) {
        return 1;
    }
    found->types.insert(type);
    return 0;
}

uint32_t ZEL_JOB_Create(uintptr_t library, const char *name, uint32_t type, uintptr_t argument, uint32_t *job)
{
    JobLibrary *found = Find(library);
    if (found == nullptr || !found->types.contains(type) || board::Refused("ZEL_JOB_Create", type)) {
        return 1;
    }
    *job = ++board::Here().Part<JobLibraries>().lastJob;
    found->ready.push_back({*job, type, argument});
    found->WakeUp();
    return 0;
}

void ZEL_JOB_Delete(uintptr_t library, uint32_t job)
{
    if (JobLibrary *found = Find(library)) {
        std::erase_if(found->ready, [job](const Job &ready) { return ready.number == job; });
    }
}

void ZEL_JOB_Scheduler(uintptr_t library, uint32_t word)
{
    JobLibrary *found = Find(library);
    if (found == nullptr) {
        return;
    }
    found->wakeUpUnderWay = false;
    const uint32_t last = board::Here().Part<JobLibraries>().lastJob;
    // A job may delete others, make new ones, or end the library.
    while (found != nullptr && !found->ready.empty() && found->ready.front().number <= last) {
        const Job job = found->ready.front();
        found->ready.erase(found->ready.begin());
        uint32_t result = 0;
        found->process(job.type, job.argument, found->ctx, &result);
        found = Find(library);
    }
}

void ZEL_JOB_TriggerSchedule(uintptr_t library)
{
    if (JobLibrary *found = Find(library)) {
        found->WakeUp();
    }
}

void ZEL_JOB_Terminate(uintptr_t library)
{
    board::Here().Part<JobLibraries>().libraries.erase(library);
}

uint32_t ZEL_JOB_IsCfgMsg(const ZEL_MSG *message)
{
    return 0;
}

void ZEL_JOB_ProcCfgMsg(const ZEL_MSG *message, uint32_t sender, uintptr_t library) {}
