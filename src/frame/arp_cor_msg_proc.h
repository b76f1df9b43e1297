#pragma once

// Registration with the services that tell of interfaces, routes and partners, and what they then tell.

#include "frame/arp_bas_partner.h"
#include "frame/message.h"
#include "haf.h"

constexpr uint32_t ARP_MSG_NULL = 0xE0001, ARP_MSG_NO_MEMORY = 0xE0002;
