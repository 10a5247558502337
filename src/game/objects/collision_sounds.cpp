#include "game/objects/collision_sounds.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "audio/space/occlusion.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "game/objects/collision_names.h"
#include "physics/collision_events.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
void PlayCollisionSounds()
{
    constexpr f32 kSoftest = 1, kLoudest = 6; // metres a second
    constexpr NameHash kSound = HashName("CollisionSound");
    for (const CollisionEvent &event : GetCollisionEvents())
    {
        const f32 loudness = (std::fabs(Dot3(event.mVelocity, event.mNormal)) - kSoftest) / (kLoudest - kSoftest);
        if (loudness > 0)
        {
            const Blueprint *surface = FindBlueprint(kSurfaceCategory, GetCollisionEffectName(event.mFirstEntity));
            PlaySound({.mEvent = FindSoundEvent(GetBlueprintInt(surface, kSound, 0)),
                       .mPosition = &event.mPoint,
                       .mVolume = BlendValue(0.15f, 1, ClampToUnit(loudness))});
        }
    }
}
}
