#include "core/streams/record_fields.h"
#include "game/cameras/places/camera_volume.h"
#include "game/cameras/places/view_point.h"
#include "tests/entity/logic_fixture.h"
#include "tests/entity/record_checks.h"

namespace Kovra
{
using CameraPlaces = LogicTest;

TEST_F(CameraPlaces, RecordsComeBackAsTheyWereWritten)
{
    ViewPoint point(kNoEntity);
    point.mPosition = {1, 2, 3};
    point.mTracks = true;
    CheckRecord(point);
    for (const CameraSettings::Mode mode : {CameraSettings::Mode::Behind,
                                            CameraSettings::Mode::Fixed,
                                            CameraSettings::Mode::Path,
                                            CameraSettings::Mode::ClosedPath})
    {
        CameraVolume volume(kNoEntity);
        volume.mRegion.mVolume.AddShape(new VolumeSphere({0, 0, 0}, 3));
        volume.mRegion.mSettings.mMode = mode;
        volume.mRegion.mSettings.mPoint = {4, 5, 6};
        volume.mRegion.mSettings.mIdCount = 2;
        CheckRecord(volume);
    }
}

TEST_F(CameraPlaces, UnknownSettingsAreTheUsualOnes)
{
    const auto read = [](std::initializer_list<u32> words)
    {
        MemoryStream stream(Span<const u8>(reinterpret_cast<const u8 *>(words.begin()), u32(words.size() * 4)));
        CameraSettings settings;
        ReadRecord(stream, settings);
        return settings;
    };
    EXPECT_EQ(read({7, 1, 0}).mMode, CameraSettings::Mode::Behind);
    EXPECT_EQ(read({2, 0, 0, 0, 0, 5, 0, 1, 9, 9, 9}).mTarget, kNoEntity) << "a form that this mode doesn't have";
    const CameraSettings many = read({2, 0, 0, 0, 0, 5, 5, 11, 12, 13, 14, 15, 0, 0, 0, 0});
    EXPECT_EQ(many.mIdCount, 4u);
    EXPECT_EQ(many.mIds[3], 14u);
}

TEST_F(CameraPlaces, TheMostImportantVolumeCounts)
{
    const auto make = [](EntityId id, u32 priority)
    {
        auto &volume = *new CameraVolumeClient(id);
        volume.mRegion.mVolume.AddShape(new VolumeSphere({0, 0, 0}, 3));
        volume.mRegion.mPriority = priority;
        return &volume;
    };
    make(300, 50);
    CameraVolumeClient *own = make(301, 60);
    own->mOwnerFilter = 7;
    const auto find = [](const Vector3 &point, EntityId owner)
    {
        const CameraVolumeClient *found = FindCameraVolume(point, owner);
        return found ? found->GetId() : kNoEntity;
    };
    EXPECT_EQ(find({0, 1, 0}, 7), 301u);
    EXPECT_EQ(find({0, 1, 0}, 8), 300u);
    EXPECT_EQ(find({0, 9, 0}, 7), kNoEntity);
    own->SetEntityEnabled(false);
    EXPECT_EQ(find({0, 1, 0}, 7), 300u);
}
}
