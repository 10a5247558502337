#pragma once

#include "gui/draw2d/text_ticker.h"
#include "gui/elements/base_text_element.h"

namespace Kovra
{
/// A text of its own, or one that the player's language has for a key.
class TextElement final : public BaseTextElement
{
public:
    TextElement();

    void DrawContent(u32 drawMask, const Rect &rect) override;
    Rect GetScreenRect() override;
    bool ContainsPoint(const Vector2 &point) const override;
    ConsoleSink GetPopulateCallback() const override;
    bool OnShow(const GUIEvent &event) override;
    void Read(Stream &stream, u32 version) override;
    void Write(Stream &stream) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// A copy. Null changes nothing.
    void SetTextElementText(const char16_t *text);
    /// That of the key shows again.
    void ClearTextElementText();
    /// Null when it has none of its own.
    const char16_t *GetTextElementText() const { return mText.IsEmpty() ? nullptr : mText.GetData(); }
    void SetTextKey(NameHash category, NameHash key);
    /// Its own or that of the key. Null when there is none.
    const char16_t *GetShownText() const;

    NameHash mTextCategory;
    NameHash mTextKey = 0;
    f32 mLineSpacing = 1;
    f32 mTickerSpeed = 0; // designed units a second, for texts that are too long; 0: they are cut
    i32 mCaret = -1;      // of TextRequest

private:
    DynamicArray<char16_t> mText; // with its terminator
    TextTicker mTicker;
};

/// Null for objects of other types.
inline TextElement *AsText(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Text ? static_cast<TextElement *>(object) : nullptr;
}
inline const TextElement *AsText(const GUIObject &object)
{
    return object.GetGUIObjectType() == GUIType::Text ? static_cast<const TextElement *>(&object) : nullptr;
}

/// With a default name. Null when the parent refuses it.
TextElement *CreateTextElement(GUIObject &parent, const Rect &place, const char16_t *text, const char *font,
                               const Vector4 *colour = nullptr);
}
