#pragma once

// The children of an object in its record. Records don't store their length: a version, type or count that can't be
// right fails the stream, and the page that is being read is dropped.

#include "core/streams/primitives.h"

namespace Kovra
{
class GUIObject;

/// The version that a record begins with. A newer one than `newest` fails the stream.
u32 ReadRecordVersion(Stream &stream, u32 newest);

/// Adds the children to the object.
void ReadChildObjects(Stream &stream, GUIObject &parent);
void WriteChildObjects(Stream &stream, const GUIObject &parent);

/// One object with its type and version in front. Null, and the stream has failed, when it can't be read. The caller
/// gives it to its parent.
GUIObject *ReadChildRecord(Stream &stream, GUIObject &parent);
void WriteChildRecord(Stream &stream, const GUIObject &object);

/// The name of the innermost object that couldn't be read, "" for none, once.
void TakeFailedObjectName(char (&outName)[64]);

/// Old records have whole numbers where newer ones have floats; both mean the same.
f32 ReadWholeOrFloat(Stream &stream);
}
