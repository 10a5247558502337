#include "game/objects/animation_entries.h"

#include "animation/animation_tree.h"
#include "effects/effects.h"
#include "effects/world/effect_attachment.h"
#include "entity/messages/entity_message.h"
#include "render/models/model_attachment.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <new>

namespace Kovra
{
u32 GetAnimationEntryId(const Blueprint &set, NameHash name)
{
    return static_cast<u32>(GetBlueprintInteger(&set, AnimationSetAttribute::kEntry, static_cast<i32>(name)));
}

AnimationEntries::~AnimationEntries()
{
    while (!mEntries.IsEmpty())
    {
        Remove(mEntries[0].mId);
    }
}

const AnimationEntries::Entry *AnimationEntries::FindEntry(u32 id) const
{
    const auto isIt = [id](const Entry &entry) { return entry.mId == id; };
    const Entry *found = std::find_if(mEntries.begin(), mEntries.end(), isIt);
    return found != mEntries.end() ? found : nullptr;
}

ModelInstance &AnimationEntries::GetShownModel(const Entry &entry) const
{
    ModelInstance *carried = entry.mCarried ? entry.mCarried->GetCarriedInstance() : nullptr;
    return carried ? *carried : mModel;
}

bool AnimationEntries::IsPlaying(u32 id) const
{
    const Entry *entry = FindEntry(id);
    return entry && entry->mIsPlaying;
}

u32 AnimationEntries::Load(const Blueprint &set, NameHash name, u32 id, u32 value)
{
    id = id ? id : GetAnimationEntryId(set, name);
    if (id == 0 || FindEntry(id))
    {
        return id;
    }
    Entry entry = {.mId = id,
                   .mClip = GetBlueprintInt(&set, AnimationSetAttribute::kClip, 0),
                   .mEffectName = GetBlueprintInt(&set, AnimationSetAttribute::kEffect, 0)};
    if (const NameHash model = GetBlueprintInt(&set, AnimationSetAttribute::kModel, 0); FindModelResource(model))
    {
        auto *instance = new (std::nothrow) ModelInstance(model);
        entry.mCarried = instance ? new (std::nothrow) InstanceAttachment(instance, true) : nullptr;
        value = value ? value : static_cast<u32>(GetBlueprintInteger(&set, AnimationSetAttribute::kValue, 0));
        const NameHash locator =
            value ? value : GetBlueprintInt(&set, AnimationSetAttribute::kLocator, HashName("RightHand"));
        if (!entry.mCarried || !entry.mCarried->AttachToLocator(mModel, locator, false))
        {
            entry.mCarried ? delete entry.mCarried : delete instance;
            return 0;
        }
    }
    mEntries.GrowAndAppend(entry);
    Start(id);
    return id;
}

void AnimationEntries::Start(u32 id)
{
    Entry *entry = FindEntry(id);
    if (!entry || entry->mIsPlaying)
    {
        return;
    }
    entry->mIsPlaying = true;
    if (entry->mCarried)
    {
        entry->mCarried->mSetDrawFlags = 0;
    }
    if (entry->mEffectName != 0)
    {
        AttachEffect(mModel, entry->mEffectName, 0, &entry->mEffect);
    }
    if (entry->mClip != 0)
    {
        constexpr u32 kPriority = 100;
        constexpr f32 kFade = 0.2f; // seconds
        AnimationClipPlayer *player =
            AddAnimationClipPlayer(GetShownModel(*entry).GetAnimationTree(),
                                   id,
                                   AnimationNode::Active | AnimationNode::RemoveOnCommand | AnimationNode::Loop,
                                   kPriority,
                                   entry->mClip,
                                   new (std::nothrow) EnvelopeWeightModifier(kFade, kFade));
        if (player)
        {
            player->RequestPlay();
        }
    }
}

void AnimationEntries::Stop(u32 id)
{
    Entry *entry = FindEntry(id);
    if (!entry || !entry->mIsPlaying)
    {
        return;
    }
    entry->mIsPlaying = false;
    StopEffect(std::exchange(entry->mEffect, kNoEffect), false);
    if (entry->mCarried)
    {
        entry->mCarried->mSetDrawFlags = ModelInstance::MovesOnly;
    }
    RemoveAnimationNode(GetShownModel(*entry).GetAnimationTree(), id);
}

void AnimationEntries::Remove(u32 id)
{
    Stop(id);
    if (const Entry *entry = FindEntry(id))
    {
        InstanceAttachment *carried = entry->mCarried;
        mEntries.RemoveArrayElements(static_cast<u32>(entry - mEntries.begin()));
        if (carried)
        {
            carried->Detach();
            delete carried;
        }
    }
}

void AnimationEntries::SetValue(u32 id, u32 value)
{
    if (const Entry *entry = FindEntry(id); entry && entry->mCarried)
    {
        entry->mCarried->ReattachToLocator(mModel, value, false);
    }
}

void AnimationEntries::Restart(NameHash name)
{
    const Blueprint *set = FindBlueprint(kAnimationSetCategory, name);
    if (!set)
    {
        return;
    }
    const u32 id = GetAnimationEntryId(*set, name);
    Stop(id);
    Load(*set, name, id);
    Start(id);
}

bool AnimationEntries::HandleMessage(const EntityMessage &message)
{
    const auto *word = message.GetPayload<WordPayload>();
    switch (message.mId)
    {
    case MessageId::LoadAnimationSet:
        if (const auto *request = message.GetPayload<AnimationSetPayload>(); request && request->mSet != 0)
        {
            if (const Blueprint *set = FindBlueprint(kAnimationSetCategory, request->mSet))
            {
                Load(*set, request->mSet, request->mWords[0], request->mWords[1]);
            }
        }
        return true;
    case MessageId::RemoveAnimationEntry:
    case MessageId::FinishAnimationEntry:
        Remove(word ? word->mValue : 0);
        return true;
    case MessageId::StopAnimationEntry:
        Stop(word ? word->mValue : 0);
        return true;
    case MessageId::StartAnimationEntry:
        Start(word ? word->mValue : 0);
        return true;
    case MessageId::SetAnimationEntryValue:
        if (const auto *value = message.GetPayload<EntityValuePayload>())
        {
            SetValue(value->mFirst, value->mEntity);
        }
        return true;
    case MessageId::RestartAnimationSet:
        Restart(word ? word->mValue : 0);
        return true;
    default:
        return false;
    }
}
}
