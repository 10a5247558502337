#pragma once

// How the children of an object are stored in its record. Records don't store their length, so an invalid version, type
// or count fails the stream, and the page that is being read is dropped.

#include "core/streams/record_fields.h"

namespace Kovra
{
class GUIObject;

/// Adds the children to the object.
void ReadChildObjects(Stream &stream, GUIObject &parent);
void WriteChildObjects(Stream &stream, const GUIObject &parent);
inline void TransferChildren(RecordFields &fields, const GUIObject &parent)
{
    fields.With(ReadChildObjects, WriteChildObjects, parent);
}

/// Reads one object, preceded by its type and version. Returns null, with a failed stream, if it can't be read. The
/// caller adds it to its parent.
GUIObject *ReadChildRecord(Stream &stream, GUIObject &parent);
void WriteChildRecord(Stream &stream, const GUIObject &object);

/// Gets the name of the innermost object that couldn't be read, "" for none, and clears it.
void TakeFailedObjectName(char (&outName)[64]);

/// Reads a value that old records store as a whole number and newer ones as a float.
f32 ReadWholeOrFloat(Stream &stream);
}
