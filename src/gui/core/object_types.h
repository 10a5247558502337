#pragma once

#include "gui/gui_types.h"

namespace Kovra
{
class GUIObject;

/// A class of objects. Its line in object_types.cpp makes it known to page files and to CreateGUIObject.
struct ObjectType
{
    GUIType mType;
    const char *mName;  // for default names; null if only files create it
    u32 mNewestVersion; // of its records; always the one that is written
    GUIObject *(*mCreate)();
    bool mReadsNewer = false; // accepts records of any version
};

/// The table of CreateGUIObject and the readers. Writable, so that tests can add classes of their own.
Span<ObjectType> GetObjectTypes();

/// Returns null if there is no such type.
const ObjectType *FindObjectType(GUIType type);

/// Creates an object with a default name, such as "Widget_Button_0003", that is on no page yet. Returns null for a type
/// that only files create.
GUIObject *CreateGUIObject(GUIType type, const Rect &designRect);

/// Creates an object as a child of `parent`, in a colour if one is given. Returns null also if the parent refuses it.
GUIObject *CreateChildObject(GUIObject &parent, GUIType type, const Rect &designRect, const Vector4 *colour);

/// Restarts the numbers of default names at 0.
void ResetDefaultNames();
}
