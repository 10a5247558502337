#include "gui/elements/custom_element.h"

#include "gui/core/object_records.h"

#include <utility>

namespace Kovra
{
static const CustomElement *sCurrent;

const CustomElement *GetCurrentCustomElement()
{
    return sCurrent;
}

static void RunFor(const CustomElement &element, const GUICommandBinding &command)
{
    if (command.mKey != 0)
    {
        const CustomElement *outer = std::exchange(sCurrent, &element);
        RunGUICommand(command, nullptr);
        sCurrent = outer;
    }
}

void CustomElement::DrawContent(u32 drawMask, const Rect &)
{
    mLastMask = drawMask;
    RunFor(*this, mDrawCommand);
}

void CustomElement::Update(f32 seconds)
{
    GUIElement::Update(seconds);
    mSeconds = seconds;
    RunFor(*this, mUpdateCommand);
}

void CustomElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    fields(mDrawCommand, mUpdateCommand);
    TransferChildren(fields, *this);
}
}
