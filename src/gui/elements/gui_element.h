#pragma once

#include "gui/core/gui_object.h"

namespace Kovra
{
/// Base of objects that are only drawn: pictures, texts, movies. DrawContent gets its values from draw_overrides.h.
class GUIElement : public GUIObject
{
public:
    explicit GUIElement(GUIType type);

    void Draw(u32 stateMask) final;
    void Initialise(bool restart) override;
    bool HandleGUIEvent(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// Draws the element into a rectangle in pixels.
    virtual void DrawContent(u32 drawMask, const Rect &rect) = 0;

    // Called when the page opens and closes.
    virtual bool OnShow(const GUIEvent &) { return false; }
    virtual bool OnHide(const GUIEvent &) { return false; }

    u32 mDrawMask = 0; // states that it is drawn in besides those of its parents
    bool mClipToParent = false;

private:
    void ReadOldPlace(Stream &stream, u32 version);
};
}
