#include "gui/core/gui_object.h"

#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "gui/core/events.h"
#include "gui/core/menu_page.h"
#include "gui/core/page_registry.h"

namespace Kovra
{
GUIObject::~GUIObject()
{
    CountObjectIds(mId, 0);
    for (GUIObject *child : mChildren)
    {
        delete child;
    }
    delete mCommands;
}

void GUIObject::SetName(const char *name)
{
    mName.AssignText(name);
    mNameHash = HashName(name);
}

void GUIObject::SetObjectId(u32 id)
{
    const u32 oldId = mId;
    if (id == oldId)
    {
        return;
    }
    LeaveFocusMap(*this);
    CountObjectIds(mId, id);
    mId = id;
    if (GUIObject *parent = GetParent())
    {
        parent->OnChildIdChanged(oldId, id);
    }
}

void GUIObject::AssignUniqueId()
{
    u32 id = mId;
    while (id == 0 || (id != mId && IsObjectIdTaken(id)))
    {
        id = static_cast<u32>(RandomIntInRange(1, 0x7FFFFFFF));
    }
    SetObjectId(id);
}

bool GUIObject::AddChild(GUIObject *child)
{
    if (!mChildren.GrowArray())
    {
        return false;
    }
    mChildren.AppendToArray(child);
    child->mParent = this;
    return true;
}

bool GUIObject::RemoveChild(GUIObject *child)
{
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        if (mChildren[i] == child)
        {
            mChildren.RemoveArrayElements(i);
            child->mParent = nullptr;
            return true;
        }
    }
    return false;
}

bool GUIObject::MoveChildTo(GUIObject *child, u32 index)
{
    if (index >= mChildren.GetCount() || !GUIObject::RemoveChild(child))
    {
        return false;
    }
    mChildren.InsertArrayElement(index, child);
    child->mParent = this;
    return true;
}

GUIObject *GUIObject::FindChildById(u32 id) const
{
    for (u32 i = 0; id != 0 && i < mChildren.GetCount(); ++i)
    {
        GUIObject *child = mChildren[i];
        GUIObject *found = child->mId == id ? child : child->FindChildById(id);
        if (found)
        {
            return found;
        }
    }
    return nullptr;
}

GUIObject *GUIObject::FindChildByNameHash(NameHash name, bool recursive) const
{
    for (GUIObject *child : mChildren)
    {
        GUIObject *found = child->mNameHash == name ? child
                           : recursive              ? child->FindChildByNameHash(name, true)
                                                    : nullptr;
        if (found)
        {
            return found;
        }
    }
    return nullptr;
}

MenuPage *GUIObject::GetRootPage() const
{
    const GUIObject *root = this;
    while (const GUIObject *parent = root->GetParent())
    {
        root = parent;
    }
    return AsPage(const_cast<GUIObject *>(root));
}

void GUIObject::Initialise(bool restart)
{
    mConditionMask = 0;
    if (!IsLegacyAnimationMode())
    {
        return FireEvent(kEventInitialise, true);
    }
    for (GUIAnimationRef &ref : mAnimationRefs)
    {
        ResetAnimationRef(ref, restart);
    }
    for (u32 i = 0; i < GetChildCount(); ++i)
    {
        GetChild(i)->Initialise(restart);
    }
}

void GUIObject::Update(f32 seconds)
{
    UpdateVisibility(true);
    if ((IsHidden() && !IsFullyHidden()) || mHideTimer > 0)
    {
        mHideTimer -= seconds;
        if (!(mHideTimer > 0))
        {
            mHideTimer = 0;
            SetFlag(kFullyHidden, true);
        }
    }
    RunPopulateCommand();
    for (GUIAnimationRef &ref : mAnimationRefs)
    {
        UpdateAnimationRef(ref);
    }
    UpdateConditionEvents();
    // A command may add and remove children.
    for (u32 i = 0; !IsHidden() && i < mChildren.GetCount(); ++i)
    {
        mChildren[i]->Update(seconds);
    }
}

void GUIObject::UpdateConditionEvents()
{
    const u32 mask = GetConditionEventMask(mEventActions);
    const u32 started = mask & ~mConditionMask;
    mConditionMask = mask;
    for (u32 i = 0; i < 4; ++i)
    {
        if (started & 1u << i)
        {
            FireEvent(kEventCondition1 + i, false);
        }
    }
}

/// Returns the number as text, or null if the data gives the command an argument of its own.
static const char *GetCommandArgument(const GUICommandBinding &binding, u32 number, char (&buffer)[16])
{
    if (!binding.mDefaultArgument.IsEmpty())
    {
        return nullptr;
    }
    FormatString(buffer, sizeof(buffer), "%u", number);
    return buffer;
}

void GUIObject::RunPopulateCommand()
{
    const ConsoleSink callback = mCommands && mCommands->mPopulate.mKey != 0 ? GetPopulateCallback() : nullptr;
    const MenuPage *page = callback ? GetRootPage() : nullptr;
    if (!callback || (page && page->IsTransitionClosing()))
    {
        return;
    }
    char buffer[16];
    const char *argument = GetCommandArgument(mCommands->mPopulate, mCommands->mPopulateNumber, buffer);
    const PopulateTargetScope scope(this);
    mCommands->mPopulateRan = RunGUICommand(mCommands->mPopulate, argument, callback);
    if (!mCommands->mPopulateRan)
    {
        callback(nullptr);
    }
}

/// Returns true if the visibility command prints 0, or succeeds without printing 1.
static bool DoesCommandHide(const GUIObjectCommands *commands)
{
    if (!commands || commands->mVisibility.mKey == 0)
    {
        return false;
    }
    char buffer[16];
    CommandAnswer answer;
    RunForAnswer(
        commands->mVisibility, GetCommandArgument(commands->mVisibility, commands->mVisibilityNumber, buffer), answer);
    return answer.mText[0] == '0' || (answer.mSucceeded && answer.mText[0] != '1');
}

bool GUIObject::UpdateVisibility(bool animate)
{
    const MenuPage *page = GetRootPage();
    if (page && page->IsTransitionClosing())
    {
        return false;
    }
    const bool hide = !EvaluateConditionList(mVisibilityConditions) || DoesCommandHide(mCommands);
    if (hide == IsHidden())
    {
        return false;
    }
    SetHidden(hide);
    if (animate)
    {
        AnimateVisibility(hide);
    }
    return true;
}

void GUIObject::AnimateVisibility(bool hide, bool immediate)
{
    if (immediate)
    {
        SetFlag(kFullyHidden, hide);
    }
    else if (hide && !IsFullyHidden() && !(mHideTimer > 0))
    {
        mHideTimer = GetEventActionDuration(kEventHidden);
        FireEvent(kEventHidden, true);
        SetFlag(kFullyHidden, !(mHideTimer > 0));
    }
    else if (!hide && (IsFullyHidden() || mHideTimer > 0))
    {
        mHideTimer = 0;
        FireEvent(kEventShown, true);
        SetFlag(kFullyHidden, false);
    }
}

void GUIObject::ReapplyVisibility()
{
    const bool hide = !EvaluateConditionList(mVisibilityConditions);
    if (hide != IsHidden())
    {
        SetHidden(hide);
        AnimateVisibility(hide);
    }
    for (u32 i = 0; !hide && i < mChildren.GetCount(); ++i)
    {
        mChildren[i]->ReapplyVisibility();
    }
}

void GUIObject::RefreshVisibility()
{
    const bool hide = !EvaluateConditionList(mVisibilityConditions);
    if (hide != IsHidden())
    {
        SetHidden(hide);
        AnimateVisibility(hide);
    }
    if (IsHidden())
    {
        mHideTimer = 0;
        SetFlag(kFullyHidden, true);
        for (GUIAnimationRef &ref : mAnimationRefs)
        {
            const u32 actions =
                IsAnimationRefCounted(ref) ? GetActionsForEvent(ref.mAnimation->mEvents, kEventHidden) : 0;
            if (actions != 0)
            {
                TriggerAnimationRef(ref, kEventHidden);
                (actions & kActionPlayInReverse) ? RewindAnimationRef(ref) : SetAnimationRefToEnd(ref);
            }
        }
    }
    for (GUIObject *child : mChildren)
    {
        child->RefreshVisibility();
    }
}

void GUIObject::FireEvent(u32 event, bool recurse)
{
    if (event == kNoEvent)
    {
        return;
    }
    RunSoundActions(FindEventAction(mEventActions, event), this);
    for (u32 i = 0; !IsConditionEvent(event) && i < mAnimationRefs.GetCount(); ++i)
    {
        TriggerAnimationRef(mAnimationRefs[i], event);
    }
    for (u32 i = 0; recurse && i < mChildren.GetCount(); ++i)
    {
        mChildren[i]->FireEvent(event, true);
    }
}

bool GUIObject::RouteGUIEvent(const GUIEvent &event)
{
    const bool isForEvery = event.mTarget == kEveryObject;
    const bool isForThis = isForEvery || event.mTarget == GetId();
    bool handled = isForThis && HandleGUIEvent(event);
    // An object that opens or closes has already told its children.
    const bool isTold = isForThis && (event.mKind == GUIEventKind::Open || event.mKind == GUIEventKind::Close);
    for (u32 i = 0; !isTold && (isForEvery || !handled) && i < mChildren.GetCount(); ++i)
    {
        handled |= mChildren[i]->RouteGUIEvent(event);
    }
    return handled;
}

void GUIObject::TellChildren(GUIEventKind kind)
{
    for (u32 i = 0; i < mChildren.GetCount(); ++i)
    {
        SendGUIEventTo(mChildren[i], mId, kind);
    }
}

static f32 Larger(f32 a, f32 b)
{
    return a > b ? a : b;
}

f32 GUIObject::GetEventDuration(u32 event) const
{
    f32 duration = 0;
    for (const GUIAnimationRef &ref : mAnimationRefs)
    {
        if (IsAnimationRefCounted(ref) && ref.mAnimation->mStateMask == event)
        {
            duration = Larger(duration, ref.mDelay + GetAnimationRefDuration(ref));
        }
    }
    for (const GUIObject *child : mChildren)
    {
        duration = Larger(duration, child->GetEventDuration(event));
    }
    return duration;
}

f32 GUIObject::GetEventActionDuration(u32 event) const
{
    f32 duration = 0;
    for (u32 i = 0; !IsFullyHidden() && i < mAnimationRefs.GetCount(); ++i)
    {
        duration = Larger(duration, GetPlayDuration(mAnimationRefs[i], event));
    }
    for (u32 i = 0; !IsFullyHidden() && i < GetChildCount(); ++i)
    {
        duration = Larger(duration, GetChild(i)->GetEventActionDuration(event));
    }
    return duration;
}

f32 GUIObject::GetTransitionDuration(PageState state) const
{
    const u32 event = EnterEventOf(state);
    return event != kNoEvent && state >= kPageOpening ? GetEventActionDuration(event) : 0;
}

const GUIProperty *GUIObject::FindProperty(GUIPropertyType type) const
{
    for (const GUIProperty &property : mProperties)
    {
        if (property.mType == type)
        {
            return &property;
        }
    }
    return nullptr;
}

GUIProperty *GUIObject::AddProperty(u32 stateMask, GUIPropertyType type)
{
    constexpr u32 kMost = 255; // a record keeps the count in a byte
    if (mProperties.GetCount() >= kMost || !mProperties.GrowArray())
    {
        return nullptr;
    }
    GUIProperty property;
    property.mStateMask = stateMask;
    property.mType = type;
    mProperties.AppendToArray(std::move(property));
    return &mProperties[mProperties.GetCount() - 1];
}

GUIObjectCommands &GUIObject::GetOrCreateCommands()
{
    if (!mCommands)
    {
        mCommands = new GUIObjectCommands;
    }
    return *mCommands;
}
}
