#include "gui/widgets/check_box.h"

#include "core/streams/primitives.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"

namespace Kovra
{
void CheckBox::SetChecked(bool isChecked)
{
    mIsChecked = isChecked;
    Announce();
    StoreInVariable();
}

void CheckBox::TakeReport(const GUIEvent &event)
{
    mIsChecked = event.mValue != 0;
    StoreInVariable();
}

void CheckBox::Update(f32 seconds)
{
    ValueWidget::Update(seconds);
    const Var *variable = mCheckBoxFlags & FollowsVariable ? mVariable.ResolveVariable() : nullptr;
    if (variable && variable->mType == Var::Type::Bool)
    {
        TakeFromVariable();
    }
}

u32 CheckBox::ProcessInput(const GUIInput &input)
{
    const u32 toggling = mCheckBoxFlags & TogglesSideways ? u32(kInputLeft | kInputRight) : 0;
    const u32 used = CollectInput(input);
    if (GetState() != kStateDisabled && used & (toggling | kInputClick))
    {
        PlayGUISound(GUISound::ValueChanged);
        SetChecked(!mIsChecked);
        return used;
    }
    return used & kInputDirections ? NavigateAloud(used) : ValueWidget::ProcessInput(input);
}

bool CheckBox::OnInput(const GUIEvent &event)
{
    const bool isAccepted = event.mValue == kInputAccept && !(mCheckBoxFlags & TogglesSideways);
    const bool toggles = isAccepted || event.mValue == kInputClick;
    if (toggles)
    {
        PlayGUISound(GUISound::Accept);
    }
    SetChecked(mIsChecked != toggles);
    return true;
}

void CheckBox::CopyFrom(const GUIObject &source)
{
    ValueWidget::CopyFrom(source);
    CheckBox::CopyPart(source, Part::Settings);
}

void CheckBox::CopyPart(const GUIObject &source, Part part)
{
    ValueWidget::CopyPart(source, part);
    if (part == Part::Settings && source.GetGUIObjectType() == GUIType::CheckBox)
    {
        const CheckBox &box = static_cast<const CheckBox &>(source);
        mVariable.CopyVariableRef(box.mVariable);
        mCheckBoxFlags = box.mCheckBoxFlags;
    }
}

void CheckBox::TransferFields(RecordFields &fields, u32 version) const
{
    ValueWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    fields.If(version >= 1, mVariable);
    fields.If(version >= 2, mCheckBoxFlags);
}
}
