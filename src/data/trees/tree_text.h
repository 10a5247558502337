#pragma once

// Behaviour trees as text, for people to write:
//
//     first {
//         then { nearer 2.4  strike }
//         pace 0.5 { follow target 1.5 2 }
//         idle }
//
// Words and values stand in the tables of tree_text.cpp. A word is followed by its values, and by its children in
// braces. Where a place is asked for, it can be one of the level's own names. "@2400" is an entity, "%name" another
// tree or a move, "=name" a clip. "!" behind a condition: it goes on asking, and ends when the answer is no.

#include "ai/behaviour/tree_registry.h"

namespace Kovra
{
struct NamedPlace
{
    const char *mName;
    Vector3 mPlace;
};

/// The tree's id is the hash of its name. False, with the place in the text, for one that can't be understood.
bool ReadTreeText(const char *name, const char *text, BehaviourTree &outTree, u32 &outFault,
                  Span<const NamedPlace> places = {});
}
