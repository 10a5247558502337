#include "game/objects/animation_entries.h"

#include "animation/animation_tree.h"
#include "entity/messages/entity_message.h"
#include "render/models/model_attachment.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static constexpr u32 kPriority = 0x8000;
static constexpr f32 kFade = 0.2f; // seconds

AnimationEntries::Entry *AnimationEntries::Find(u32 id)
{
    Entry *found = std::find_if(mEntries.begin(), mEntries.end(), [id](const Entry &entry) { return entry.mId == id; });
    return found != mEntries.end() ? found : nullptr;
}

bool AnimationEntries::IsShown(u32 entry) const
{
    return std::any_of(mEntries.begin(),
                       mEntries.end(),
                       [entry](const Entry &other)
                       { return other.mId == entry && (other.mThing || other.mClip != 0); });
}

void AnimationEntries::Start(ModelInstance &model, Entry &entry)
{
    const NameHash thing = GetBlueprintInt(entry.mSet, AnimationSetAttribute::kModel, 0);
    if (!entry.mThing && FindModelResource(thing))
    {
        auto *instance = new (std::nothrow) ModelInstance(thing);
        entry.mThing = instance ? new (std::nothrow) InstanceAttachment(instance, true) : nullptr;
        const NameHash place = GetBlueprintInt(entry.mSet, AnimationSetAttribute::kLocator, HashName("RightHand"));
        if (!entry.mThing)
        {
            delete instance;
        }
        else if (!entry.mThing->AttachToLocator(model, entry.mValue != 0 ? entry.mValue : place, false))
        {
            delete entry.mThing;
            entry.mThing = nullptr;
        }
    }
    const NameHash clip = GetBlueprintInt(entry.mSet, AnimationSetAttribute::kClip, 0);
    if (entry.mClip == 0 && FindAnimationClip(clip))
    {
        constexpr u32 kFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::Loop;
        AnimationClipPlayer *player = AddAnimationPlayerAutoId(
            model.GetAnimationTree(), kFlags, kPriority, clip, new CrossFadeEnvelopeModifier(kFade));
        entry.mClip = player ? player->mId : 0;
        if (player)
        {
            player->RequestPlay();
        }
    }
}

void AnimationEntries::Stop(Entry &entry)
{
    if (entry.mThing)
    {
        entry.mThing->Detach();
        delete entry.mThing;
        entry.mThing = nullptr;
    }
    AnimationClipPlayer *player =
        entry.mClip != 0 && mModel ? FindAnimationNode(mModel->GetAnimationTree(), entry.mClip) : nullptr;
    entry.mClip = 0;
    if (player && player->mOwnLink)
    {
        ReplaceAnimationNodeLink(*player, new TimedFadeOutModifier(kFade, player->mOwnLink->GetFullWeight()));
    }
    else
    {
        RemoveAnimationNode(player);
    }
}

void AnimationEntries::Remove(u32 id)
{
    if (Entry *entry = Find(id))
    {
        Stop(*entry);
        mEntries.RemoveArrayElements(static_cast<u32>(entry - mEntries.begin()));
    }
}

void AnimationEntries::Clear()
{
    for (Entry &entry : mEntries)
    {
        Stop(entry);
    }
    mEntries.TruncateArray(0);
    mModel = nullptr;
}

static u32 GetOwnId(const Blueprint &set, NameHash name)
{
    return static_cast<u32>(GetBlueprintInteger(&set, AnimationSetAttribute::kEntryId, static_cast<i32>(name)));
}

u32 AnimationEntries::LoadSet(ModelInstance &model, NameHash set, u32 entry, u32 value)
{
    const Blueprint *blueprint = set != 0 ? FindBlueprint(kAnimationSetCategory, set) : nullptr;
    if (!blueprint)
    {
        return 0;
    }
    if (mModel != &model)
    {
        Clear();
        mModel = &model;
    }
    const u32 id = entry != 0 ? entry : GetOwnId(*blueprint, set);
    Remove(id);
    value =
        value != 0 ? value : static_cast<u32>(GetBlueprintInteger(blueprint, AnimationSetAttribute::kFirstValue, 0));
    if (!mEntries.GrowAndAppend({.mId = id, .mSet = blueprint, .mValue = value}))
    {
        return 0;
    }
    Start(model, mEntries[mEntries.GetCount() - 1]);
    return id;
}

u32 AnimationEntries::FinishAnimationEntry(u32 entry)
{
    const Entry *found = Find(entry);
    const u32 value = found && IsShown(entry) ? found->mValue : kNoEntity;
    Remove(entry);
    return value;
}

bool AnimationEntries::HandleAnimationEntryMessage(ModelInstance &model, const EntityMessage &message)
{
    const auto *word = message.GetPayload<WordPayload>();
    Entry *entry = word && mModel == &model ? Find(word->mValue) : nullptr;
    switch (message.mId)
    {
    case MessageId::LoadAnimationSet:
        if (const auto *request = message.GetPayload<AnimationSetPayload>())
        {
            LoadSet(model, request->mSet, request->mWords[0], request->mWords[1]);
        }
        return true;
    case MessageId::RemoveAnimationEntry:
    case MessageId::FinishAnimationEntry:
        if (entry)
        {
            Remove(entry->mId);
        }
        return true;
    case MessageId::StopAnimationEntry:
        if (entry)
        {
            Stop(*entry);
        }
        return true;
    case MessageId::StartAnimationEntry:
        if (entry)
        {
            Start(model, *entry);
        }
        return true;
    case MessageId::SetAnimationEntryValue:
        if (const auto *value = message.GetPayload<EntityValuePayload>(); value && entry)
        {
            const bool isShown = IsShown(entry->mId);
            Stop(*entry);
            entry->mValue = value->mEntity;
            if (isShown)
            {
                Start(model, *entry);
            }
        }
        return true;
    case MessageId::RestartAnimationSet:
        if (const Blueprint *set = word ? FindBlueprint(kAnimationSetCategory, word->mValue) : nullptr)
        {
            entry = mModel == &model ? Find(GetOwnId(*set, word->mValue)) : nullptr;
            if (entry)
            {
                Stop(*entry);
                Start(model, *entry);
            }
            else
            {
                LoadSet(model, word->mValue);
            }
        }
        return true;
    default:
        return false;
    }
}
}
