#pragma once

#include "gui/elements/gui_element.h"

namespace Kovra
{
/// An area that game code fills: data names a command that draws there and one that updates it first. Both get the
/// element from GetCurrentCustomElement.
class CustomElement final : public GUIElement
{
public:
    CustomElement() : GUIElement(GUIType::Custom) {}

    void DrawContent(u32 drawMask, const Rect &rect) override;
    void Update(f32 seconds) override;
    void TransferFields(RecordFields &fields, u32 version) const override;

    // For the commands.
    u32 GetDrawMask() const { return mLastMask; }
    f32 GetUpdateSeconds() const { return mSeconds; }

    GUICommandBinding mDrawCommand;
    GUICommandBinding mUpdateCommand;

private:
    u32 mLastMask = 0;
    f32 mSeconds = 0;
};

/// Returns the element whose command is running, or null.
const CustomElement *GetCurrentCustomElement();
}
