#pragma once

#include "gui/draw2d/text_ticker.h"
#include "gui/elements/base_text_element.h"

namespace Kovra
{
/// A text of its own, or the translation of a text key.
class TextElement final : public BaseTextElement
{
public:
    TextElement();

    void DrawContent(u32 drawMask, const Rect &rect) override;
    Rect GetScreenRect() override;
    bool ContainsPoint(const Vector2 &point) const override;
    ConsoleSink GetPopulateCallback() const override;
    bool OnShow(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// Copies the text. Null changes nothing.
    void SetTextElementText(const char16_t *text);
    /// Shows the text of the key again.
    void ClearTextElementText();
    /// Returns null if it has no text of its own.
    const char16_t *GetTextElementText() const { return mText.IsEmpty() ? nullptr : mText.GetData(); }
    void SetTextKey(NameHash category, NameHash key);
    /// Returns its own text or that of the key. Null if there is none.
    const char16_t *GetShownText() const;

    NameHash mTextCategory;
    NameHash mTextKey = 0;
    f32 mLineSpacing = 1;
    f32 mTickerSpeed = 0; // designed units a second, for texts that are too long; 0: they are cut
    i32 mCaret = -1;      // see TextRequest::mCaret

private:
    DynamicArray<char16_t> mText; // with its terminator
    TextTicker mTicker;
};

/// Returns null for objects of other types.
inline TextElement *AsText(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Text ? static_cast<TextElement *>(object) : nullptr;
}
inline const TextElement *AsText(const GUIObject &object)
{
    return object.GetGUIObjectType() == GUIType::Text ? static_cast<const TextElement *>(&object) : nullptr;
}

/// Creates a text with a default name. Returns null if the parent refuses it.
TextElement *CreateTextElement(GUIObject &parent, const Rect &place, const char16_t *text, const char *font,
                               const Vector4 *colour = nullptr);
}
