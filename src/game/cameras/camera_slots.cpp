#include "game/cameras/camera_slots.h"

#include "core/maths/quaternion.h"
#include "core/text/format.h"
#include "core/text/parse.h"
#include "platform/files/files.h"
#include "resources/files/data_file.h"

#include <cstring>

namespace Kovra
{
static constexpr u32 kLongestLine = 1024;

/// Cuts off the next field. Two spaces in a row have an empty one between them.
static const char *TakeField(char *&text)
{
    char *field = text;
    char *end = std::strchr(text, ' ');
    text = end ? end + 1 : text + std::strlen(text);
    if (end)
    {
        *end = '\0';
    }
    return field;
}

static bool TakeFloats(char *&text, f32 *values, u32 count)
{
    bool isComplete = true;
    for (u32 index = 0; index < count; ++index)
    {
        isComplete &= ParseFloat(TakeField(text), values[index]);
    }
    return isComplete;
}

/// Makes the rotation exact, because files hold only four decimals. Returns false if the matrix is no rotation.
static bool MakeRotation(Matrix3 &matrix)
{
    constexpr f32 kTolerance = 0.01f;
    const Matrix3 rotation = MatrixFromQuaternion(NormalisedQuaternion(QuaternionFromMatrix3(matrix)));
    const bool isRotation = Matrix3x3NearlyEqual(rotation, matrix, kTolerance);
    matrix = rotation;
    return isRotation;
}

static void ReadLine(CameraSlots &slots, char *line)
{
    i32 index = 0;
    CameraSlot slot;
    if (!ParseInt(TakeField(line), index) || index < 0 || index >= static_cast<i32>(CameraSlots::kCount) ||
        !TakeFloats(line, &slot.mPosition.x, 3))
    {
        return;
    }
    if (!TakeFloats(line, &slot.mOrientation.m[0][0], 9) || !MakeRotation(slot.mOrientation))
    {
        slot.mOrientation = {};
    }
    slots.mSlots[index] = slot;
}

void LoadCameraSlots(CameraSlots &slots, const char *path)
{
    const i32 file = FileExists(path) ? OpenDataFile(path) : kNoDataFile;
    // Reads until the position stops advancing, which may be before the end of a damaged file.
    for (u32 before = ~0u; file != kNoDataFile && GetDataFilePosition(file) != before;)
    {
        before = GetDataFilePosition(file);
        char line[kLongestLine];
        ReadDataFileLine(file, line, sizeof(line));
        ReadLine(slots, line);
    }
    CloseDataFile(file);
}

bool WriteCameraSlotFile(const CameraSlots &slots, const char *path)
{
    char text[CameraSlots::kCount * kLongestLine];
    u32 length = 0;
    const auto append = [&](const char *format, auto... values)
    { length += FormatString(text + length, static_cast<u32>(sizeof(text)) - length, format, values...); };
    for (u32 index = 0; index < CameraSlots::kCount; ++index)
    {
        const CameraSlot &slot = slots.mSlots[index];
        append("%d %.4f %.4f %.4f", index, slot.mPosition.x, slot.mPosition.y, slot.mPosition.z);
        for (const auto &row : slot.mOrientation.m)
        {
            append(" %.4f %.4f %.4f", row[0], row[1], row[2]);
        }
        append("\r\n");
    }
    return WriteWholeFile(path, text, length);
}
}
