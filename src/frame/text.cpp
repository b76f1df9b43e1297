#include "frame/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "zel.h"

size_t ARP_FormatText(char *text, size_t size, const char *format, va_list arguments)
{
    const int length = std::vsnprintf(text, size, format, arguments);
    if (length < 0) {
        text[0] = '\0';
        return 0;
    }
    return static_cast<size_t>(length);
}

ARP_TextWriter::ARP_TextWriter(char *text, size_t room) : text_(text), room_(room - 1)
{
    text_[0] = '\0';
}

ARP_TextWriter &ARP_TextWriter::Add(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const size_t length = ARP_FormatText(text_ + length_, Room() + 1, format, arguments);
    va_end(arguments);
    cut_ = cut_ || length > Room();
    length_ += std::min(length, Room());
    return *this;
}

ARP_IpText::ARP_IpText(uint32_t ipAddr)
{
    std::snprintf(text, sizeof text, "%u.%u.%u.%u", ipAddr >> 24, (ipAddr >> 16) & 0xFF, (ipAddr >> 8) & 0xFF,
                  ipAddr & 0xFF);
}

ARP_TimeText::ARP_TimeText(const ZEL_SYSTIME &time) : text("--")
{
    if (time.year != 0) {
        std::snprintf(text, sizeof text, "%04u-%02u-%02u %02u:%02u:%02u", time.year, time.month, time.day, time.hour,
                      time.minute, time.second);
    }
}
