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

void CustomElement::Read(Stream &stream, u32 version)
{
    GUIElement::Read(stream, version);
    ReadCommandBinding(stream, mDrawCommand);
    ReadCommandBinding(stream, mUpdateCommand);
    ReadChildObjects(stream, *this);
}

void CustomElement::Write(Stream &stream) const
{
    GUIElement::Write(stream);
    WriteCommandBinding(stream, mDrawCommand);
    WriteCommandBinding(stream, mUpdateCommand);
    WriteChildObjects(stream, *this);
}
}
