#pragma once

#include <cassert>

namespace Kovra
{
/// Enters a function where a table has a place for it; null takes it out. False when there is no such place, or when
/// it holds somebody else's.
template <class Function>
bool EnterFunction(Function *place, Function function)
{
    const bool isFree = place && (!*place || !function || *place == function);
    assert(isFree && "the table needs a row for it, and a row has one owner");
    if (isFree)
    {
        *place = function;
    }
    return isFree;
}
}
