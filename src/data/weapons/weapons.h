#pragma once

// The weapons of the game. The origin of each is its grip; the muzzle points along +z.

#include "data/people/figure.h"

namespace Kovra
{
class Stream;

// Where characters carry things that aren't in their hands, besides the back.
inline constexpr char kLeftOfBack[] = "LeftOfBack";
inline constexpr char kLeftHip[] = "LeftHip";
inline constexpr char kHolster[] = "Holster";
inline constexpr char kBelt[] = "Belt"; // in front, for grenades

namespace RifleBone
{
inline constexpr u32 kStriker = 1, kTrigger = 2;
}
inline constexpr char kRifleFires[] = "rifle_fires"; // a clip for these bones

Figure MakeRifle();
void WriteRifleClips(Stream &file);
Figure MakePistol();
Figure MakeSubmachineGun();
Figure MakeShotgun();
Figure MakeMachineGun();
/// A post with a fork for the machine gun, seen by the gunner behind it.
Figure MakeGunMount(f32 ahead, f32 height);
Figure MakeGrenade();
Figure MakeMine();
Figure MakeSatchel();
Figure MakeKeg(); ///< Full of powder. Somebody carries it.
Figure MakeBinoculars();
Figure MakeBandage();
Figure MakeMagazine(); ///< Of the rifle, in somebody's hand.
// Boxes to pick up.
Figure MakeRounds();
Figure MakeGoldBar();
Figure MakeBandages();
Figure MakeGrenades();

// For matches.
Figure MakeFlag(u32 colour);
Figure MakeCarriedFlag(u32 colour); // worn on the back
Figure MakeTag(u32 colour);

Figure MakeCasing();
Figure MakeBullet(); ///< As the bullet camera sees it.
Figure MakeSpentBullet();

// Shown to players while they aim or lay something.
Figure MakeArcMarker();
Figure MakeTripWire(); ///< A quarter of a metre of it.
Figure MakeTripPeg();
}
