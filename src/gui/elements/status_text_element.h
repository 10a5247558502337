#pragma once

#include "gui/elements/base_text_element.h"

namespace Kovra
{
/// One of several texts, each in its colour: that of the first entry whose comparison holds for a variable.
class StatusTextElement final : public BaseTextElement
{
public:
    struct Entry
    {
        GUICompare mCompare = GUICompare::Equal;
        i32 mValue = 0;
        NameHash mTextCategory = 0;
        NameHash mTextKey = 0;
        Vector4 mColour;
    };

    StatusTextElement() : BaseTextElement(GUIType::StatusText) {}

    void DrawContent(u32 drawMask, const Rect &rect) override;
    void Update(f32 seconds) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    GUIVariableRef mVariable; // a whole number
    DynamicArray<Entry> mEntries;

private:
    i32 mShownEntry = -1;
};
}
