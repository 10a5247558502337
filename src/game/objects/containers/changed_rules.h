#pragma once

#include "core/containers/tree_map.h"
#include "world/rules/part_rules.h"

namespace Kovra
{
/// The part at this path has come into another state, though its members may be the same: its rules and those of the
/// parts around it may have something to say. findPart(path): null when there is none.
template <class Compound, class FindPart>
void NoteChangedPart(TreeMap<Compound *> &compounds, u32 path, FindPart &&findPart)
{
    for (; path != kNoPart; path = path == 0 ? kNoPart : path >> 8)
    {
        Compound *part = findPart(path);
        if (part && part->GetRules())
        {
            compounds.InsertTreeMapEntry(path, part);
        }
    }
}

/// Runs the rules of compounds that have entered themselves because something of them has changed. What the rules
/// change themselves has its turn in the next frame. isNews: else the conditions only learn how things are.
template <class Compound>
void RunChangedRules(TreeMap<Compound *> &compounds, RuleSide side, EntityId id, RuleObject &object, bool isNews = true)
{
    for (u32 left = compounds.GetCount(); left > 0 && !compounds.IsEmpty(); --left)
    {
        const auto first = compounds.begin();
        const RuleContext context{.mSide = side, .mEntity = id, .mPart = first->mKey};
        PartRules *rules = first->mValue->GetRules();
        compounds.RemoveTreeMapEntry(context.mPart);
        if (rules)
        {
            isNews ? rules->Run(context, object) : rules->TakeAsSeen(context, object);
        }
    }
}
}
