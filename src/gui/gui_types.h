#pragma once

// The numbers that GUI data and GUI code share. They are stored in ".gui" files and can't change.

#include "core/maths/geometry.h"

namespace Kovra
{
/// Elements are 1000 to 1999, widgets 2000 to 3999.
enum class GUIType : u16
{
    None = 0,
    MenuPage = 1,
    Image = 1001,
    Text = 1002,
    Path = 1003,
    Model = 1004,
    StatusText = 1005,
    FMV = 1006,
    Custom = 1007,
    Button = 2001,
    CheckBox = 2002,
    Slider = 2003,
    TextBox = 2004,
    TextListBox = 2005,
    Group = 2006,
    AnimImage = 2007,
    ProgressBar = 2008,
    Numeric = 2009,
    ListBox = 2010,
    ListBoxEntry = 2011,
    CarouselListBox = 2012, // only in files: a ListBox
    DropDown = 2013,
    Grid = 2014,
    ListView = 2015,
};

constexpr bool IsElementType(GUIType type)
{
    return u16(type) >= 1000 && u16(type) < 2000;
}
constexpr bool IsWidgetType(GUIType type)
{
    return u16(type) >= 2000 && u16(type) < 4000;
}

/// A widget is in one of these states. They are also bits: of an object's flags, which name the states of the parent
/// widget in which the object is drawn, and of the mask that is passed down while drawing.
enum WidgetState : u32
{
    kStateDisabled = 0x001,
    kStateDefault = 0x002,
    kStateClicked = 0x004,
    kStateRollOn = 0x008, // for one frame, then highlighted
    kStateRollOff = 0x010,
    kStateHighlighted = 0x020,
    kStateEditing = 0x400,
    kAllWidgetStates = 0x43F
};

enum PageState : u32
{
    kPageClosed = 0,
    kPageFadingIn = 0x800, // only old data
    kPageFaded = 0x1000,   // only old data
    kPageOpen = 0x2000,
    kPageOpening = 0x20000,
    kPageClosing = 0x40000,
    kPageOpeningBack = 0x80000, // by going back from another
    kPageClosingBack = 0x100000
};

enum GUIObjectFlags : u32
{
    // The states above share the first bits.
    kScaleWidthByX = 0x001, // with the parent's width
    kScaleWidthByY = 0x002,
    kScaleHeightByX = 0x004,
    kScaleHeightByY = 0x008,
    kReportOnClose = 0x040, // widgets with a value
    kReportOnChange = 0x080,
    kFullyHidden = 0x100, // after the animation; not drawn
    kHidden = 0x200,      // also takes no input
    kOldStretch = 0x4000,
    kOldAlign = 0x8000,
    kNotInBounds = 0x10000, // doesn't count for the bounds of its list entry
    kKeepPivot = 0x80000,   // images: a changed size keeps the pivot in place
    kRotateUnitSquare = 0x400000,
    kCornerColours = 0x2000000
};

enum MenuPageFlags : u32
{
    kBackStop = 0x001, // going back ends here; other pages are passed over
    kAllowBack = 0x002,
    kCloseOnBack = 0x004,
    kCentrePage = 0x008,
    kEventDriven = 0x010, // opened and closed by events only, and never in the list of open pages
    kResetScissor = 0x020,
    kPauseGame = 0x040,
    kFillScreen = 0x080, // at most 16:9
    kHandleBack = 0x100,
    kShowBars = 0x200,
    kOwnBackLink = 0x400,
    kBackgroundInput = 0x800 // takes input without the focus
};

/// Events between objects, see SendGUIEvent.
enum class GUIEventKind : u16
{
    ValueReport = 1,
    ValueRequest,
    Input,
    RollOn,
    RollOff,
    EnableChanged,
    Open,
    Close
};

inline constexpr u32 kEveryObject = 0;
inline constexpr u32 kGameTarget = ~0u; // the game itself

struct GUIEvent
{
    GUIEventKind mKind;
    u16 mSubKind = 0;              // of value reports: what to do with the value
    GUIType mType = GUIType::None; // of the widget that the value belongs to
    u32 mTarget = kEveryObject;    // id
    u32 mSource = 0;               // id
    u32 mValue = 0;                // a value x 100, an index, input flags, on or off
};

/// Events of an object, see GUIObject::FireEvent. Data attaches sounds and animations to them.
enum GUIFiredEvent : u32
{
    kNoEvent = 0,
    kEnterDisabled,
    kExitDisabled,
    kEnterDefault,
    kExitDefault,
    kEnterClicked,
    kExitClicked,
    kEnterRollOn,
    kExitRollOn,
    kEnterRollOff,
    kExitRollOff,
    kEnterHighlighted,
    kExitHighlighted,
    kEnterEditing,
    kExitEditing,
    kEventPageOpen,
    kEventPageClosed,
    kEventOpening,
    kEventClosing,
    kEventOpeningBack,
    kEventClosingBack,
    kEventHidden,
    kEventShown,
    kEventInitialise,
    kEventInitialSelection,
    kEventCondition1, // when the conditions of its entry become true; four of them
    kEventCondition4 = 28,
    kEventFadeInStart = 46,
    kEventFadeInEnd,
    kEventFadeOutStart,
    kEventFadeOutEnd,
    kEnterAllStates,
    kExitAllStates
};

constexpr bool IsConditionEvent(u32 event)
{
    return event >= kEventCondition1 && event <= kEventCondition4;
}

/// Input of a frame, and what input bindings listen to. Only one bit is set at a time.
enum GUIInputFlags : u32
{
    kInputUp = 0x1,
    kInputDown = 0x2,
    kInputLeft = 0x4,
    kInputRight = 0x8,
    kInputDirections = 0xF,
    kInputAccept = 0x10,
    kInputButtons = 0x3FFF, // directions, accept and nine alternatives to it
    kInputBack = 0x4000,
    kInputUpHeld = 0x8000,
    kInputDownHeld = 0x10000,
    kInputLeftHeld = 0x20000,
    kInputRightHeld = 0x40000,
    kInputAcceptHeld = 0x80000,
    kInputClick = 0x40000000,
    kInputPointerHeld = 0x80000000
};

/// The input of a frame. Positions in pixels.
struct GUIInput
{
    u32 mFlags = 0;
    Vector2 mPointer;
    Vector2 mPointerMovement;      // in the last frame
    bool mPointerActive = false;   // pressed, released, moved or clicked in this frame
    bool mPointerHeld = false;     // a drag goes on
    bool mPointerWasHeld = false;  // in the frame before
    bool mPointerReleased = false; // in this frame
    Vector2 mPressPosition;
};

/// How far the pointer was dragged since it was pressed.
constexpr Vector2 GetPointerDrag(const GUIInput &input)
{
    return input.mPointerHeld || input.mPointerReleased ? input.mPointer - input.mPressPosition : Vector2{};
}

/// Slots of the sound table in "GUIAudio.asr".
enum class GUISound : u32
{
    Move,
    Accept,
    Back,
    ValueChanged,
    Refused,
    PointerMove,
    Count
};

// Rectangles: mMin is the top left corner.

constexpr f32 GetRectWidth(const Rect &rect)
{
    return rect.mMax.x > rect.mMin.x ? rect.mMax.x - rect.mMin.x : rect.mMin.x - rect.mMax.x;
}
constexpr f32 GetRectHeight(const Rect &rect)
{
    return rect.mMax.y > rect.mMin.y ? rect.mMax.y - rect.mMin.y : rect.mMin.y - rect.mMax.y;
}
constexpr Vector2 GetRectSize(const Rect &rect)
{
    return {GetRectWidth(rect), GetRectHeight(rect)};
}
constexpr Rect GetMovedRect(const Rect &rect, const Vector2 &distance)
{
    return {rect.mMin + distance, rect.mMax + distance};
}
/// Returns the smallest rectangle around both.
constexpr Rect GetRectAround(const Rect &a, const Rect &b)
{
    return {{a.mMin.x < b.mMin.x ? a.mMin.x : b.mMin.x, a.mMin.y < b.mMin.y ? a.mMin.y : b.mMin.y},
            {a.mMax.x > b.mMax.x ? a.mMax.x : b.mMax.x, a.mMax.y > b.mMax.y ? a.mMax.y : b.mMax.y}};
}
/// The edges count as inside.
constexpr bool RectContains(const Rect &rect, const Vector2 &point)
{
    return point.x >= rect.mMin.x && point.x <= rect.mMax.x && point.y >= rect.mMin.y && point.y <= rect.mMax.y;
}
}
