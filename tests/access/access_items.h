#pragma once

#include "lab.h"

/// What managers tell of access users, their interfaces and groups.
namespace access_users {

using namespace lab;

constexpr uint32_t MANAGER_TYPE = 470, MANAGER = Device::Pid(MANAGER_TYPE), OTHER_MANAGER = Device::Pid(921);
constexpr uint32_t REFUSED = 0xFFFFFFFF, ANY = 0xFFFFFFFF;
constexpr uint32_t USERS = 1, CONTROL = 18;  // types of data
enum Operation : uint8_t { REQUEST = 0, BEGIN = 1, END = 2 };
enum Flags : uint32_t { APART = 0, PROXY_ALL = 1, ADJUST = 2, PROXY_NONE = 4 };

constexpr const char *GATEWAY = "10.0.0.1", *GATEWAY_MAC = "02:00:00:00:00:01", *GROUP_MAC = "02:00:00:00:00:02";

struct User {
    std::string ip, mac;
    uint16_t outerVlan = 0, innerVlan = 0;
    uint32_t group = 0, vrfIndex = 0, ifIndex = 1;
    uint16_t times = 0, seconds = 0;  // probes
    bool vlansCount = true;

    operator Host() const
    {
        return {ip, mac};
    }
};

inline const User ANN{"10.0.0.7", "02:00:00:00:00:07"}, BOB{"10.0.0.8", "02:00:00:00:00:08"};

inline Wire Mac6(const std::string &mac)
{
    const ARP_MAC bytes = Mac(mac);
    return Wire().Raw({bytes.byte, bytes.byte + 6});
}

inline Wire AddUser(const User &user)
{
    Wire item = Wire().U16(45).U16(56).U8(user.vlansCount).U8(0).U16(0).U32(Ip(user.ip)).U32(0).U32(user.vrfIndex);
    item.U32(user.ifIndex).Raw(Mac6(user.mac)).U16(user.outerVlan).U16(user.innerVlan).U8(3).U8(5).U32(0);
    return item.U32(Ip(GATEWAY)).U32(0xFFFFFF00).U32(user.group).U32(1).U16(user.times).U16(user.seconds);
}

/// Names a user in an item of this type.
inline Wire Name(uint16_t type, const User &user)
{
    Wire item = Wire().U16(type).U16(20).U32(Ip(user.ip)).U32(0).U32(user.vrfIndex).U32(user.ifIndex);
    return item.U16(user.outerVlan).U16(user.innerVlan);
}

inline Wire DeleteUser(const User &user)
{
    return Name(46, user);
}

inline Wire Detect(const User &user, uint32_t command)
{
    return Name(48, user).U32(command);
}

inline Wire AddInterface(uint32_t flags = APART, uint32_t ifIndex = 1, uint16_t type = 49)
{
    return Wire().U16(type).U16(22).U32(0).U32(ifIndex).U32(1).U32(flags).Raw(Mac6(GATEWAY_MAC));
}

inline Wire AddGroup(uint32_t group, uint16_t type = 51)
{
    return Wire().U16(type).U16(15).U32(0).U32(group).Raw(Mac6(GROUP_MAC)).U8(1);
}

}  // namespace access_users
