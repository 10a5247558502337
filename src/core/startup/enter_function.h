#pragma once

#include <cassert>

namespace Kovra
{
/// Sets a function in a table's entry; null removes it. Returns false if there is no such entry, or if it holds another
/// owner's function.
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
