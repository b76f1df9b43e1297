#pragma once

// What a component reports: logs, debug lines and alarms, with their arguments as readable text.
//
//     auto &journal = arp.Part<board::Journal>();
//     for (const board::Report &log : journal.Take(0x08590013)) { log.arguments[1]; }    // "192.0.2.7"
//     journal.onReport = [](const board::Report &report) { std::puts(report.Line().c_str()); };

#include <cstdarg>
#include <deque>

#include "board.h"

namespace board {

struct Report {
    enum Kind { EVENT, DIAGNOSIS, MAINTENANCE, DEBUG, ALARM, ALARM_CLEARED } kind;
    uint32_t id;                         // of the log, the alarm or the debug message
    std::string signature;               // "%_T_4%_ipv4%u"
    std::vector<std::string> arguments;  // "7", "192.0.2.7", "12"; MACs as "0200-0000-0007"

    uint32_t switchId = 0;  // of a debug line
    std::string filter;

    uint32_t cause = 0, severity = 0, numbers[2] = {};  // of an alarm
    ZEL_SYSTIME time{};

    /// All in one line, for a reader.
    std::string Line() const;
};

class Journal {
public:
    /// Takes out the reports with this id, or all, oldest first. Of very many the oldest are forgotten.
    std::vector<Report> Take(uint32_t id = 0);
    std::function<void(const Report &)> onReport;

    /// Decodes the arguments by the signature and keeps the report.
    void Write(Report report, va_list arguments);

private:
    std::deque<Report> reports;
};

/// Tells a component how overloaded the CPU is (1 to 4), if it asked for that. The answer goes to the peer CPU_WATCH.
constexpr uint32_t CPU_WATCH = 0x00010001;
void TellCpuLevel(Instance &instance, uint8_t level);

}  // namespace board
