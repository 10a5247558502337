#include "scenes/scene_fields.h"

namespace Kovra
{
void SceneFields::Skip(u32 size)
{
    if (mIsReading)
    {
        SkipStreamBytes(mStream, size);
    }
    for (u32 i = 0; i < size && !mIsReading; ++i)
    {
        WriteStreamU8(mStream, 0);
    }
}

bool SceneFields::BeginPart(u32 &version, u32 newest)
{
    version = newest;
    Transfer(version);
    return version <= newest;
}

void SceneFields::Transfer(DynamicString &text)
{
    mIsReading ? ReadStreamString(mStream, text) : WriteStreamString(mStream, text.GetText());
}

void SceneFields::Transfer(bool &value)
{
    mIsReading ? void(value = ReadStreamBool(mStream)) : WriteStreamBool(mStream, value);
}

void SceneFields::Transfer(Vector3 &value)
{
    mIsReading ? void(value = ReadVector3(mStream)) : WriteStreamVector3(mStream, value);
}

void SceneFields::Transfer(Quaternion &value)
{
    mIsReading ? void(value = ReadQuaternion(mStream)) : WriteQuaternion(mStream, value);
}
}
