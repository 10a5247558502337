#pragma once

// Behaviour trees written as text:
//
//     first {
//         then { nearer 2.4  strike }
//         pace 0.5 { follow target 1.5 2 }
//         idle }
//
// tree_text.cpp has the tables of words and values. A word is followed by its values, and by its children in braces.
// Places can be given by the level's own names. "@2400" is an entity, "%name" another tree or a move, "=name" a clip.
// "!" after a condition: it is checked continuously, and ends when it fails.

#include "ai/behaviour/tree_registry.h"

namespace Kovra
{
struct NamedPlace
{
    const char *mName;
    Vector3 mPlace;
};

/// The tree's id is the hash of its name. Returns false if the text has an error, with its position in outFault.
bool ReadTreeText(const char *name, const char *text, BehaviourTree &outTree, u32 &outFault,
                  Span<const NamedPlace> places = {});
}
