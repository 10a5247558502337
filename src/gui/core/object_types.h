#pragma once

#include "gui/gui_types.h"

namespace Kovra
{
class GUIObject;

/// A class of objects. Its line in object_types.cpp makes it known to page files and to CreateGUIObject.
struct ObjectType
{
    GUIType mType;
    const char *mName;  // in default names; null: only files make it
    u32 mNewestVersion; // of its records, and what is written
    GUIObject *(*mCreate)();
    bool mReadsNewer = false; // records of any version
};

/// For CreateGUIObject, the readers, and tests that put classes of their own in.
Span<ObjectType> GetObjectTypes();

/// Null when there is none.
const ObjectType *FindObjectType(GUIType type);

/// With a default name, such as "Widget_Button_0003", but on no page. Null for a type that can't be made.
GUIObject *CreateGUIObject(GUIType type, const Rect &designRect);

/// The same as a child of `parent`, in a colour if one is given. Null also when the parent refuses it.
GUIObject *CreateChildObject(GUIObject &parent, GUIType type, const Rect &designRect, const Vector4 *colour);

/// Default names count from 0 again.
void ResetDefaultNames();
}
