#include "acl.h"

#include <set>

#include "board.h"

namespace {

struct Handles {
    explicit Handles(board::Instance &instance)
    {
        instance.AtDestruction([this](std::vector<std::string> &left) {
            left.insert(left.end(), open.size(), "an ACL handle");
            open.clear();
        });
    }

    std::set<uint32_t> open;
    uint32_t last = 0;
};

}  // namespace

uint32_t ACL_Init(uint32_t memHandle, uint32_t cid, const char *name)
{
    if (board::Refused("ACL_Init", memHandle)) {
        return 0;
    }
    auto &[open, last] = board::Here().Part<Handles>();
    open.insert(++last);
    return last;
}

void ACL_DestroyAll(uint32_t handle)
{
    board::Here().Part<Handles>().open.erase(handle);
}
