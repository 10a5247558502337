#include "platform/window/desktop.h"

#include <SDL.h>

namespace Kovra
{
// A gravestone on a hill.
static constexpr char kPicture[16][17] = {
    "                ",
    "     ssssss     ",
    "    ssssssss    ",
    "   sssswwssss   ",
    "   sssswwsssd   ",
    "   sswwwwwwsd   ",
    "   sswwwwwwsd   ",
    "   sssswwsssd   ",
    "   sssswwsssd   ",
    "   sssswwsssd   ",
    "   sssswwsssd   ",
    "   sssssssssd   ",
    "   ssssssssdd   ",
    "  ggssssssddgg  ",
    " gggggggggggggg ",
    "gggggggggggggggg",
};

static u32 GetColour(char c)
{
    switch (c)
    {
    case 's':
        return 0xff8a8f98;
    case 'd':
        return 0xff565b64;
    case 'w':
        return 0xffe6e2d3;
    case 'g':
        return 0xff3f5a34;
    default:
        return 0;
    }
}

void SetWindowIcon(SDL_Window *window)
{
    u32 pixels[16][16];
    for (u32 row = 0; row < 16; ++row)
    {
        for (u32 column = 0; column < 16; ++column)
        {
            pixels[row][column] = GetColour(kPicture[row][column]);
        }
    }
    SDL_Surface *icon = SDL_CreateRGBSurfaceWithFormatFrom(pixels, 16, 16, 32, 64, SDL_PIXELFORMAT_ARGB8888);
    if (icon)
    {
        SDL_SetWindowIcon(window, icon);
        SDL_FreeSurface(icon);
    }
}
}
