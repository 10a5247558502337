#include "gui/widgets/progress_bar.h"

#include "core/streams/primitives.h"
#include "core/text/parse.h"
#include "gui/core/object_records.h"
#include "gui/elements/image_element.h"

#include <algorithm>

namespace Kovra
{
void ProgressBar::TakeFromVariable()
{
    f32 value = 0;
    f32 minimum = 0;
    f32 maximum = 0;
    if (mVariable.GetBoundNumber(value, minimum, maximum))
    {
        SetValue(value);
    }
}

void ProgressBar::TakeFromCommand()
{
    char argument[16];
    FormatString(argument, sizeof(argument), "%d", mItemIndex);
    const GUIObject *parent = GetParent();
    const bool isInRow = parent && parent->GetGUIObjectType() == GUIType::ListBoxEntry;
    CommandAnswer answer;
    f32 value = 0;
    if (RunForAnswer(mValueCommand, isInRow && mValueCommand.mDefaultArgument.IsEmpty() ? argument : nullptr, answer) &&
        ParseFloat(answer.mText, value))
    {
        SetValue(value);
    }
}

void ProgressBar::TakeReport(const GUIEvent &event)
{
    switch (event.mSubKind)
    {
    case 1:
        SetValue(static_cast<f32>(event.mValue) * 0.01f);
        break;
    case 2:
        OnValueRequest(event);
        break;
    case 3:
        SetValue(GetValue() + mIncrement);
        break;
    case 4:
        SetValue(GetValue() - mIncrement);
        break;
    default:
        break;
    }
}

void ProgressBar::Update(f32 seconds)
{
    ValueWidget::Update(seconds);
    if (mVariable.IsBound())
    {
        TakeFromVariable();
    }
    else if (mValueCommand.mKey != 0 && !IsHidden())
    {
        TakeFromCommand();
    }
}

bool ProgressBar::OnHide(const GUIEvent &event)
{
    if (mFlags & kReportOnChange)
    {
        Announce();
    }
    return GUIWidget::OnHide(event);
}

const ProgressBar::FillPart *ProgressBar::FindPart(u32 imageId) const
{
    for (const FillPart &part : mParts)
    {
        if (part.mImageId == imageId && imageId != 0)
        {
            return &part;
        }
    }
    return nullptr;
}

/// Shortens the rectangle to the bar's filled part.
static void CutRect(Rect &rect, ProgressBar::Fill fill, f32 progress)
{
    const Vector2 size = rect.mMax - rect.mMin;
    switch (fill)
    {
    case ProgressBar::Fill::FromBottom:
        rect.mMin.y = rect.mMax.y - size.y * progress;
        break;
    case ProgressBar::Fill::FromLeft:
        rect.mMax.x = rect.mMin.x + size.x * progress;
        break;
    case ProgressBar::Fill::FromTop:
        rect.mMax.y = rect.mMin.y + size.y * progress;
        break;
    case ProgressBar::Fill::FromRight:
        rect.mMin.x = rect.mMax.x - size.x * progress;
        break;
    case ProgressBar::Fill::None:
        break;
    }
}

void ProgressBar::DrawPart(const FillPart &part, ImageElement &image, u32 stateMask) const
{
    if (image.IsFullyHidden() || !(mProgress > 0))
    {
        return;
    }
    Rect place = image.GetRect();
    const Rect textureRect = image.mTextureRect;
    CutRect(place, part.mFill, mProgress);
    if (part.mOptions & 1)
    {
        CutRect(image.mTextureRect, part.mFill, mProgress);
    }
    image.DrawContent(stateMask | image.mDrawMask, place);
    image.mTextureRect = textureRect;
}

void ProgressBar::Draw(u32 stateMask)
{
    for (u32 i = 0; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        GUIObject &child = *mChildren[i];
        if (!(child.mFlags & GetState()))
        {
            continue;
        }
        ImageElement *image = AsImage(&child);
        const FillPart *part = image ? FindPart(child.GetId()) : nullptr;
        if (part)
        {
            DrawPart(*part, *image, stateMask | GetState());
        }
        else
        {
            child.Draw(stateMask | GetState());
        }
    }
}

void ProgressBar::CopyFrom(const GUIObject &source)
{
    ValueWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::ProgressBar)
    {
        const ProgressBar &bar = static_cast<const ProgressBar &>(source);
        mMinimum = bar.mMinimum;
        mMaximum = bar.mMaximum;
        mIncrement = bar.mIncrement;
        std::copy_n(bar.mParts, 4, mParts);
        for (FillPart &part : mParts)
        {
            part.mImageId = FindCopiedChildId(*this, bar, part.mImageId);
        }
        mVariable.CopyVariableRef(bar.mVariable);
        CopyBinding(mValueCommand, bar.mValueCommand);
    }
}

void ProgressBar::TransferFields(RecordFields &fields, u32 version) const
{
    ValueWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    const f32 maximum = fields.Value(mMaximum);
    const f32 minimum = fields.Value(mMinimum);
    const f32 increment = fields.Value(mIncrement);
    // Invalid limits, such as 0 for both, leave the defaults.
    fields.Set(mMaximum, maximum > std::min(minimum, mMinimum) ? maximum : mMaximum);
    fields.Set(mMinimum, minimum < mMaximum ? minimum : mMinimum);
    fields.Set(mIncrement, increment <= mMaximum - mMinimum ? increment : mIncrement);
    fields.If(version >= 1, mVariable);
    fields.If(version >= 2, mValueCommand);
    for (const FillPart &part : mParts)
    {
        fields(part.mImageId, part.mFill, part.mOptions);
    }
}
}
