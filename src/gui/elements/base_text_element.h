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
    /// Outline, glow and shadow. Fonts without distances are drawn without them.
    TextStyle &GetOrCreateStyle();

    NameHash mFontName = 0; // the default font, if there is none of this name
    f32 mSize = 1;
    Vector2 mOffset;                     // of the text in its rectangle, in the rectangle's designed units
    u32 mTextFlags = 0;                  // TextFlags
    TextRevealEffect *mReveal = nullptr; // owned
    TextStyle *mStyle = nullptr;         // owned

protected:
    /// What doesn't depend on the text. The style is a copy that animations may change.
    TextDrawValues GetTextValues(const Rect &rect, TextStyle &style) const;
    /// False when nothing of it would be seen. Selects the font otherwise.
    static bool BeginText(const TextDrawValues &values);
    /// With shadow, glow and reveal effect. With a ticker the text runs through its place.
    void DrawStyledText(const TextDrawValues &values, TextRequest &request, const TextTicker *ticker = nullptr);

    /// How much larger it is than designed.
    Vector2 GetPlaceScale() const;
    /// Of the text, as it is drawn.
    f32 GetDrawSize() const;

    void CopyTextSettings(const BaseTextElement &source);
    void CopyTextStyle(const BaseTextElement &source);
    void ReadReveal(Stream &stream);
    void ReadStyle(Stream &stream);
    void WriteRevealAndStyle(Stream &stream) const;
};
}
