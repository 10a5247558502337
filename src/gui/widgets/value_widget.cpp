#include "gui/widgets/value_widget.h"

#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
u32 ToEventValue(f32 value)
{
    constexpr f32 kMost = 2e9f;
    return static_cast<u32>(std::lround(std::fmax(std::fmin(value, kMost), -kMost)));
}

f32 GetPartOfRange(f32 value, f32 minimum, f32 maximum)
{
    const f32 part = (value - minimum) / (maximum - minimum);
    return part >= 0 ? std::min(part, 1.0f) : 0; // also for what is no number
}

u32 FindCopiedChildId(const GUIObject &copy, const GUIObject &source, u32 id)
{
    const Span<GUIObject *const> copies = copy.GetOwnChildren();
    const Span<GUIObject *const> children = source.GetOwnChildren();
    for (u32 i = 0; id != 0 && i < std::min(copies.mCount, children.mCount); ++i)
    {
        const u32 found =
            children[i]->GetId() == id ? copies[i]->GetId() : FindCopiedChildId(*copies[i], *children[i], id);
        if (found != 0)
        {
            return found;
        }
    }
    return 0;
}

bool ValueWidget::OnShow(const GUIEvent &event)
{
    GUIWidget::OnShow(event);
    TakeFromVariable();
    SendGUIEvent({GUIEventKind::ValueRequest, 0, GetGUIObjectType(), kGameTarget, GetId(), 0});
    return true;
}

bool ValueWidget::OnHide(const GUIEvent &event)
{
    if (mFlags & kReportOnClose)
    {
        Announce();
        StoreInVariable();
    }
    return GUIWidget::OnHide(event);
}

bool ValueWidget::OnValueReport(const GUIEvent &event)
{
    if (event.mSource == GetId())
    {
        return false;
    }
    if (event.mType == GetGUIObjectType())
    {
        TakeReport(event);
    }
    return true;
}

bool ValueWidget::OnValueRequest(const GUIEvent &event)
{
    if (event.mSource == GetId())
    {
        return false;
    }
    if (event.mSource != kEveryObject)
    {
        SendGUIEvent({GUIEventKind::ValueReport, 0, GetGUIObjectType(), event.mSource, GetId(), GetRequestedValue()});
    }
    return true;
}

void ValueWidget::Announce() const
{
    AnnounceValue(*this, GetAnnouncedValue());
}

void ValueWidget::StoreNumber(f32 value) const
{
    const Var *variable = mVariable.ResolveVariable();
    if (variable && variable->mType == Var::Type::Int)
    {
        mVariable.WriteBoundInt(static_cast<i32>(ToEventValue(value)));
    }
    else if (variable && variable->mType == Var::Type::Float)
    {
        mVariable.WriteBoundFloat(value);
    }
}

u32 ValueWidget::NavigateAloud(u32 inputFlags)
{
    const u32 neighbour = FindNeighbour(ToDirection(inputFlags));
    PlayGUISound(neighbour != 0 ? GUISound::Move : GUISound::Refused);
    GiveFocusTo(neighbour, inputFlags);
    return inputFlags & kInputDirections;
}
}
