#pragma once

#include "gui/widgets/value_widget.h"

namespace Kovra
{
class ImageElement;

/// Shows a value by how much of its pictures is filled. The value comes from a variable, or from the output of a
/// command.
class ProgressBar final : public ValueWidget
{
public:
    enum class Fill : u32
    {
        None,
        FromBottom,
        FromLeft,
        FromTop,
        FromRight
    };

    /// A child picture that is cut.
    struct FillPart
    {
        u32 mImageId = 0; // 0: none
        Fill mFill = Fill::None;
        u32 mOptions = 0; // 1: its texture is cut with it, else it shrinks
    };

    ProgressBar() : ValueWidget(GUIType::ProgressBar) {}

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    bool OnHide(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// The filled part, from 0 to 1.
    f32 GetProgress() const { return mProgress; }

    f32 mMinimum = 0;
    f32 mMaximum = 1;
    f32 mIncrement = 0;
    FillPart mParts[4];
    GUICommandBinding mValueCommand; // not used with a variable
    i32 mItemIndex = -1;             // of the row that it belongs to: the command's argument, if data gives none

protected:
    void TakeFromVariable() override;
    void StoreInVariable() override {}
    void TakeReport(const GUIEvent &event) override;
    u32 GetAnnouncedValue() const override { return ToEventValue(mProgress * 100); }
    u32 GetRequestedValue() const override { return ToEventValue(GetValue() * 100); }

private:
    f32 GetValue() const { return mMinimum + (mMaximum - mMinimum) * mProgress; }
    void SetValue(f32 value) { mProgress = GetPartOfRange(value, mMinimum, mMaximum); }
    void TakeFromCommand();
    const FillPart *FindPart(u32 imageId) const;
    void DrawPart(const FillPart &part, ImageElement &image, u32 stateMask) const;

    f32 mProgress = 0;
};
}
