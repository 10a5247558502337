// The fort after sunset, as shown behind the menus: the sun has set, and the lamps burn. The buildings are the level's
// own; only the light and the cameras belong to this scene.

#include "data/data_set.h"
#include "data/fort/cart.h"
#include "data/fort/currents.h"
#include "data/fort/fort_plan.h"
#include "data/level/blocks.h"
#include "data/level/level_kit.h"
#include "data/level/link_sets.h"
#include "entity/core/entity_record.h"
#include "flow/front_end_loading.h"
#include "frontend/screens/menu_camera.h"
#include "game/cameras/places/view_point.h"
#include "render/sky/sky_presets.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct MenuViewRow
{
    MenuView mView;
    Vector3 mEye;
    Vector3 mTarget;
};
}

// The fort is on the right, because texts are on the left.
static constexpr MenuViewRow kMenuViews[] = {
    {MenuView::Title, At(76, -46, 12), At(14, -22, 12)},
    {MenuView::Main, At(62, -34, 9), At(0, -14, 9)},
    {MenuView::Options, At(50, -44, 7), At(-6, -14, 8)},
    {MenuView::Alone, At(10, -62, 3), At(-6, -10, 9)},
    {MenuView::Others, At(44, -58, 5), At(-10, -14, 9)},
    {MenuView::Lobby, At(11, -44, 1.8f), At(-8, -14, 5)},
    {MenuView::Career, At(50, 30, 14), At(-14, -10, 9)},
};
static_assert(std::size(kMenuViews) == static_cast<u32>(MenuView::Count));

static void WriteAfterglow(ChunkFileWriter &file)
{
    constexpr f32 kHeight = -0.15f; // radians: the sun is below the horizon
    constexpr Vector3 kAfterglow = {0.16f, 0.12f, 0.17f};
    const Vector3 sunset = GetSunset();
    const SkySettings sky =
        MakeSky({.mSunHeading = std::atan2(sunset.x, sunset.z), .mSunHeight = kHeight, .mHaze = 0.35f});
    WriteSkyChunk(file, sky);
    FogSettings fog = MakeHazeFog(sky, 20, 1200);
    fog.mColour = {0.1f, 0.08f, 0.14f, 1}; // mountains are dark against the last light
    fog.mMaxDensity = 0.75f;
    BuildFogCurve(fog);
    WriteFogChunk(file, fog);
    WriteSun(file, kAfterglow, Normalised(kWorldDown * 0.35f - sunset));
}

void AddMenuScene(DataSet &data)
{
    ChunkFileWriter &file = data.File(kMenuSceneFile);
    WriteOccluders(file, GetFortPieces());
    WriteAfterglow(file);
    WriteLampsAndFires(file, GetFortLamps());
    WriteCurrents(file);
    LinkSets links;
    WriteSpan(file, links);
    links.Write(file);
    for (const MenuViewRow &row : kMenuViews)
    {
        ViewPoint point(kFirstMenuViewId + static_cast<u32>(row.mView));
        point.mPosition = row.mEye;
        point.mRotation = MatrixFromDirection(Normalised(row.mTarget - row.mEye));
        WriteEntityChunk(point, 0, file);
    }
}
}
