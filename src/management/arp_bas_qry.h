#pragma once

// How queries are read and answered page by page. A display of single records is easier with query_page.

#include <cstddef>

#include "cmf.h"
#include "frame/types.h"

/// Where the value of one condition of a query goes.
struct ARP_QRY_CONDITION {
    uint8_t field;
    void *value;
    uint32_t width;
};

/// Copies the values of a query's conditions to where the list wants them. What the query doesn't tell, and what is
/// wider than its place, leaves the place as it is.
uint32_t ARP_SH_QRY_DecodeCondition(const CMF_ATOM *condition, uint32_t count, const ARP_QRY_CONDITION *list);

/// Ends a page of an answer: the next one is told this place.
void ARP_QRY_GoOnAt(CMF_ANSWER *answer, const void *place, size_t length);

/// Where a query goes on that numbers what matches, from 1.
struct ARP_QRY_POSITION {
    uint32_t number;  // of the last match that was handled; 0: none
    uint32_t again;   // 1: it comes once more
    uint32_t kept;    // handed back as it came

    bool IsPast(uint32_t match) const
    {
        return match < number || (match == number && again == 0);
    }

    /// How many records a page takes so that there are `most` up to its end. Behind those each page takes one.
    uint32_t RoomUpTo(uint32_t most) const
    {
        return number < most + again ? most + again - number : 1;
    }
};

/// The position that the page before left.
ARP_QRY_POSITION ARP_QRY_GetPosition(const CMF_QUERY *query);
