/*
 * Turns the component's log and debug calls into reports with readable arguments. Each variadic
 * call hands its argument list to the Journal of the current instance, where Write walks the
 * signature, picks a reader for each type and stores the texts in order. Listeners see a report at
 * once, while Take fetches it later. The CPU overload notice is separate: it is sent only while
 * the component subscribes to it.
 */
#include "ssp.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "dux.h"
#include "ssp_board.h"

namespace {

constexpr size_t MOST_REPORTS = 10'000;
constexpr uint32_t OVERLOAD_NOTICE = 36;  // receive id

/// The arguments of a call, one after the other.
struct Arguments {
    // Wrapped in a struct and passed by reference, so that each reader goes on where the last one
    // stopped. A bare va_list passed to a function would not reliably keep its position.
    va_list list;

    // Serves %hu as well: a short is promoted to int on its way through the dots, and a
    // non-negative int may be read as unsigned.
    uint32_t Number()
    {
        return va_arg(list, uint32_t);
    }

    const uint8_t *Address()
    {
        return va_arg(list, const uint8_t *);
    }
};

template <class... Values>
std::string Text(const char *format, Values... values)
{
    // Longer results are cut to 63 characters, so this suits numbers and MACs but not free text.
    char text[64];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

std::string Ipv4(uint32_t address)
{
    char text[16];
    return DUX_IpAddrToStr(address, text, sizeof text);
}

uint32_t NumberAt(const uint8_t *bytes)
{
    // Copied, as the address may not be aligned for a uint32_t.
    uint32_t number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
}

std::string Mac(const uint8_t *mac)
{
    return Text("%02x%02x-%02x%02x-%02x%02x", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
}

/// The address of a peer: IPv4, IPv6, and which of them counts.
std::string PeerAddress(const uint8_t *peer)
{
    char text[46];
    // Byte 20 chooses: 1 takes the IPv6 address from bytes 4 to 19, anything else the IPv4 address
    // from bytes 0 to 3.
    return peer[20] == 1 ? DUX_Inet_ntoa_b_ipv6(peer + 4, text, sizeof text) : Ipv4(NumberAt(peer));
}

// Types are matched whole, so the order of rows is free. A reader must consume exactly one
// argument of the right width, or all later ones are misread.
constexpr struct {
    std::string_view type;
    std::string (*read)(Arguments &arguments);
} TYPES[] = {
    {"u", [](Arguments &arguments) { return Text("%u", arguments.Number()); }},
    {"hu", [](Arguments &arguments) { return Text("%u", arguments.Number()); }},
    {"x", [](Arguments &arguments) { return Text("0x%x", arguments.Number()); }},
    {"s", [](Arguments &arguments) { return std::string(reinterpret_cast<const char *>(arguments.Address())); }},
    {"_ipv4", [](Arguments &arguments) { return Ipv4(arguments.Number()); }},
    {"_VSID", [](Arguments &arguments) { return Text("%u", arguments.Number()); }},
    {"_T_4", [](Arguments &arguments) { return Text("%u", NumberAt(arguments.Address())); }},
    {"_T_6", [](Arguments &arguments) { return Mac(arguments.Address()); }},
    {"_T_21", [](Arguments &arguments) { return PeerAddress(arguments.Address()); }},
};

// Indexed by Report::Kind, so both must keep the same order.
constexpr const char *KIND_NAMES[] = {"event", "diagnosis", "maintenance", "debug", "alarm", "alarm cleared"};

struct Subscription {
    bool toCpuLevel = false;
};

}  // namespace

namespace board {

std::string Report::Line() const
{
    std::string line = KIND_NAMES[kind] + Text(" 0x%08x:", id);
    for (const std::string &argument : arguments) {
        line += ' ' + argument;
    }
    return line;
}

std::vector<Report> Journal::Take(uint32_t id)
{
    // What stays moves to the front, and both groups keep their order. With ids 5, 7, 5, 9,
    // Take(5) leaves 7, 9 and returns both 5s, oldest first. For id 0 nothing counts as staying.
    const auto wanted = std::stable_partition(reports.begin(), reports.end(),
                                              [&](const Report &report) { return id != 0 && report.id != id; });
    std::vector<Report> taken(std::make_move_iterator(wanted), std::make_move_iterator(reports.end()));
    reports.erase(wanted, reports.end());
    return taken;
}

void Journal::Write(Report report, va_list list)
{
    Arguments arguments;
    // The copy needs its own va_end below, which is reached after the break too; the caller ends
    // the original.
    va_copy(arguments.list, list);
    std::string_view rest = report.signature;
    while (!rest.empty()) {
        // For "%u%_ipv4" the next '%' is at 2, so the type is "u" and two characters are removed.
        // For the last type nothing is found, and substr stops at the end by itself.
        const std::string_view type = rest.substr(1, rest.find('%', 1) - 1);
        const auto known = std::ranges::find(TYPES, type, [](const auto &row) { return row.type; });
        // The report is still kept, with the arguments decoded so far.
        if (rest[0] != '%' || known == std::end(TYPES)) {
            Here().AddFault("unreadable signature " + report.signature);
            break;  // nobody knows where the next argument lies
        }
        report.arguments.push_back(known->read(arguments));
        rest.remove_prefix(1 + type.size());
    }
    va_end(arguments.list);
    // Comes before the report is moved into the queue, so a listener that calls Take does not find
    // this one yet.
    if (onReport) {
        onReport(report);
    }
    if (reports.size() == MOST_REPORTS) {
        reports.pop_front();
    }
    reports.push_back(std::move(report));
}

void TellCpuLevel(Instance &instance, uint8_t level)
{
    // Without a subscription nothing is sent and Run is not called.
    if (instance.Part<Subscription>().toCpuLevel) {
        instance.Peer(CPU_WATCH).Send(OVERLOAD_NOTICE, {0, 16, 0, 150, 0, 0, 0, 0, 0, 6, 0, 4, 0, 0, 0, level});
        Run();
    }
}

}  // namespace board

void SSP_Debug(uint32_t cid, uint32_t switchId, const char *filter, uint32_t messageId, const char *signature, ...)
{
    va_list arguments;
    va_start(arguments, signature);
    board::Here().Part<board::Journal>().Write(
        {.kind = board::Report::DEBUG, .id = messageId, .signature = signature, .switchId = switchId, .filter = filter},
        arguments);
    va_end(arguments);
}

void SSP_EventLog(uint32_t cid, uint32_t logId, const char *signature, ...)
{
    va_list arguments;
    va_start(arguments, signature);
    board::Here().Part<board::Journal>().Write({board::Report::EVENT, logId, signature}, arguments);
    va_end(arguments);
}

void SSP_DiagLog(uint32_t cid, uint32_t logId, const char *signature, ...)
{
    va_list arguments;
    va_start(arguments, signature);
    board::Here().Part<board::Journal>().Write({board::Report::DIAGNOSIS, logId, signature}, arguments);
    va_end(arguments);
}

uint32_t ZEL_MaintainLog(uint32_t cid, uint32_t logId, const char *signature, ...)
{
    // A refused call leaves no report.
    if (board::Refused("ZEL_MaintainLog", logId)) {
        return 1;
    }
    va_list arguments;
    va_start(arguments, signature);
    board::Here().Part<board::Journal>().Write({board::Report::MAINTENANCE, logId, signature}, arguments);
    va_end(arguments);
    return 0;
}

void SSP_SubscribeCpuReliOvLoad(uint32_t cid, uint32_t operation)
{
    // Any operation but 1 ends the notices.
    board::Here().Part<Subscription>().toCpuLevel = operation == 1;
}

void SSP_PatchRestore(uintptr_t library) {}
