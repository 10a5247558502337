#pragma once

#include "core/containers/tree_map.h"
#include "world/rules/part_rules.h"

namespace Kovra
{
/// Queues the rules of a part whose state has changed, and those of the parts around it. findPart(path) returns null if
/// there is no such part.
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

/// Runs the rules of all compounds queued since the last call. Changes that the rules make themselves are handled in
/// the next frame. isNews: if false, the conditions only record the current state.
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
