// What lies over the finished picture.

#include "data/data_set.h"
#include "render/screen/layers/colour_layers.h"
#include "render/screen/layers/effect_sets.h"
#include "render/screen/layers/distortion_layers.h"
#include "render/screen/layers/motion_blur.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

namespace Kovra
{
void AddScreenEffects(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kCommonFile);

    ScreenEffectSet world;
    world.mPriority = 9; // what moves is smeared with all that was done to it
    world.mIsExclusive = false;
    MotionBlurLayer &blur = world.AddLayer<MotionBlurLayer>();
    blur.mBlurAmount = 0.4f;
    blur.mDepthCutoffFrom = 4; // the player's own figure stays sharp
    blur.mDepthCutoffTo = 7;
    WriteScreenEffectSetChunk(file, Names::kWorldPicture, world);

    ScreenEffectSet weak;
    DesaturateTintLayer &pale = weak.AddLayer<DesaturateTintLayer>();
    pale.mStrength = 75;
    pale.mGreen = pale.mBlue = 82;
    RadialBlurLayer &dizzy = weak.AddLayer<RadialBlurLayer>();
    dizzy.mStrength = 80;
    dizzy.mLength = 10;
    WriteScreenEffectSetChunk(file, Names::kLowHealthPicture, weak);
}
}
