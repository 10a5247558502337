#pragma once

#include "gui/elements/gui_element.h"

namespace Kovra
{
class TextRevealEffect;
class TextTicker;
struct TextDrawValues;
struct TextRequest;
struct TextStyle;

/// Base of elements that show a text: its font and place, and how it appears.
class BaseTextElement : public GUIElement
{
public:
    explicit BaseTextElement(GUIType type) : GUIElement(type) {}
    ~BaseTextElement() override;

    void SetTextElementFont(const char *name);
    void SetTextRevealEnabled(bool isOn);
    /// Outline, glow and shadow. Only distance field fonts show them.
    TextStyle &GetOrCreateStyle();

    NameHash mFontName = 0; // the default font, if there is none of this name
    f32 mSize = 1;
    Vector2 mOffset;                     // of the text in its rectangle, in the rectangle's designed units
    u32 mTextFlags = 0;                  // TextFlags
    TextRevealEffect *mReveal = nullptr; // owned
    TextStyle *mStyle = nullptr;         // owned

protected:
    /// Returns the values that don't depend on the text. `style` receives a copy of the style, which animations may
    /// change.
    TextDrawValues GetTextValues(const Rect &rect, TextStyle &style) const;
    /// Selects the font. Returns false, and selects nothing, if the text would be invisible.
    static bool BeginText(const TextDrawValues &values);
    /// Draws the text with shadow, glow and reveal effect. With a ticker it scrolls through its rectangle.
    void DrawStyledText(const TextDrawValues &values, TextRequest &request, const TextTicker *ticker = nullptr);

    /// Scale of its rectangle compared with the design.
    Vector2 GetPlaceScale() const;
    /// From the size in the data to that on the screen.
    f32 GetSizeScale() const;
    /// Size factor that the text is drawn with.
    f32 GetDrawSize() const { return mSize * GetSizeScale(); }

    void CopyTextSettings(const BaseTextElement &source);
    void CopyTextStyle(const BaseTextElement &source);
    /// isHash: old records have the font's name instead.
    void TransferFont(RecordFields &fields, bool isHash) const;
    void TransferReveal(RecordFields &fields) const;
    void TransferStyle(RecordFields &fields) const;
};
}
