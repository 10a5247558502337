/*
 * Encodes pictures and sound in memory and interleaves them in one Ogg string. The constructor
 * sets up the encoders and writes the headers of all streams, which must precede any data. After
 * that, AddPicture and AddSound turn their input into packets, and WritePages appends finished
 * pages to the shared mFile. Pages land there in the order of the calls, so the caller has to
 * alternate pictures and sound. Finish ends the sound streams, writes what is still held back and
 * hands the file over.
 */
#pragma once

// Writes video files: Ogg with Theora and Vorbis.
//
//     FilmWriter film({.mWidth = 320, .mHeight = 180, .mFrameRate = 25, .mChannels = 2});
//     film.AddPicture(picture);  // RGBA, in turn with
//     film.AddSound(samples);    // the sound that goes with it, of each track
//     std::string file = film.Finish();

#include "core/types.h"

#include <cstring>
#include <ogg/ogg.h>
#include <string>
#include <theora/theoraenc.h>
#include <vector>
#include <vorbis/vorbisenc.h>

namespace Kovra
{
struct FilmSettings
{
    u32 mWidth = 320;
    u32 mHeight = 180;
    u32 mFrameRate = 25;
    i32 mQuality = 36; // 0 to 63
    u32 mChannels = 0; // 0: silent
    // Has no effect while mChannels is 0. Each track becomes a Vorbis stream of its own with
    // mChannels channels.
    u32 mSoundTracks = 1;
    u32 mSampleRate = 48000;
    f32 mSoundQuality = 0.2f; // -0.1 to 1
};

class FilmWriter
{
public:
    // CountSounds() reads mSettings while the members are being initialised, so mSettings must
    // stay declared before mSounds.
    explicit FilmWriter(const FilmSettings &settings) : mSettings(settings), mSounds(CountSounds())
    {
        ogg_stream_init(&mPictures, 1);
        BeginPictures();
        for (u32 track = 0; track < mSounds.size(); ++track)
        {
            // Streams in one Ogg file need different serial numbers: the pictures have 1, the
            // tracks 2, 3 and so on.
            ogg_stream_init(&mSounds[track].mStream, static_cast<int>(track + 2));
            BeginSound(mSounds[track]);
        }
        // Writes the remaining headers and closes their pages, so that the first data packet of
        // each stream begins on a fresh page, as Theora and Vorbis require.
        FlushStreams();
    }

    ~FilmWriter()
    {
        for (Sound &sound : mSounds)
        {
            // The block refers to the encoder and the encoder to the info, so they are cleared in
            // the reverse order of their setup.
            vorbis_block_clear(&sound.mBlock);
            vorbis_dsp_clear(&sound.mEncoder);
            vorbis_info_clear(&sound.mInfo);
            ogg_stream_clear(&sound.mStream);
        }
        ogg_stream_clear(&mPictures);
        th_encode_free(mEncoder);
        th_info_clear(&mInfo);
    }
    // The Vorbis structures point at each other inside a Sound, and the destructor frees library
    // memory. A copy would share both.
    FilmWriter(const FilmWriter &) = delete;
    FilmWriter &operator=(const FilmWriter &) = delete;

    /// The picture's rows must be contiguous.
    void AddPicture(const u8 *pixels, bool isLast = false)
    {
        FillPlanes(pixels);
        th_ycbcr_buffer planes;
        for (u32 plane = 0; plane < 3; ++plane)
        {
            // The two colour planes have half the width and height: a frame of 320 by 192 has
            // colour planes of 160 by 96.
            const u32 shift = plane ? 1 : 0;
            planes[plane] = {.width = static_cast<int>(mInfo.frame_width >> shift),
                             .height = static_cast<int>(mInfo.frame_height >> shift),
                             .stride = static_cast<int>(mInfo.frame_width >> shift),
                             .data = mPlanes[plane].data()};
        }
        th_encode_ycbcr_in(mEncoder, planes);
        ogg_packet packet;
        // isLast makes the encoder mark its final packet as the end of the stream, so no picture
        // may follow it.
        while (th_encode_packetout(mEncoder, isLast, &packet) > 0)
        {
            ogg_stream_packetin(&mPictures, &packet);
        }
        WritePages(mPictures, false);
    }

    // Samples are interleaved by channel. This needs mChannels above 0, a track below mSoundTracks
    // and at least one sample per channel, because a count of 0 ends the track. Samples beyond the
    // last full frame are dropped.
    void AddSound(Span<const i16> samples, u32 track = 0)
    {
        Sound &sound = mSounds[track];
        const u32 frames = samples.mCount / mSettings.mChannels;
        f32 **channels = vorbis_analysis_buffer(&sound.mEncoder, static_cast<int>(frames));
        for (u32 index = 0; index < frames * mSettings.mChannels; ++index)
        {
            // With two channels, samples 0 to 3 go to left 0, right 0, left 1 and right 1. The
            // division maps 16384 to 0.5 and -32768 to -1.
            channels[index % mSettings.mChannels][index / mSettings.mChannels] =
                static_cast<f32>(samples.mData[index]) / 32768;
        }
        EncodeSound(sound, frames);
    }

    /// Returns the whole file. The last picture must have been added with isLast.
    std::string Finish()
    {
        for (Sound &sound : mSounds)
        {
            // Ending the stream makes Vorbis release the blocks it was still holding and mark the
            // last packet.
            EncodeSound(sound, 0);
        }
        FlushStreams();
        // Moves the contents out of the writer, so call this only once, as the last step.
        return std::move(mFile);
    }

private:
    struct Sound
    {
        vorbis_info mInfo;
        vorbis_dsp_state mEncoder;
        vorbis_block mBlock;
        ogg_stream_state mStream;
    };

    u32 CountSounds() const { return mSettings.mChannels > 0 ? mSettings.mSoundTracks : 0; }

    void FlushStreams()
    {
        WritePages(mPictures, true);
        for (Sound &sound : mSounds)
        {
            WritePages(sound.mStream, true);
        }
    }

    void BeginPictures()
    {
        th_info_init(&mInfo);
        mInfo.pic_width = mSettings.mWidth;
        mInfo.pic_height = mSettings.mHeight;
        // Theora needs frame sizes that are multiples of 16: a height of 180 becomes 192. The
        // picture size set above tells players which part to show.
        mInfo.frame_width = (mSettings.mWidth + 15) & ~15u;
        mInfo.frame_height = (mSettings.mHeight + 15) & ~15u;
        mInfo.fps_numerator = mSettings.mFrameRate;
        mInfo.fps_denominator = 1;
        mInfo.pixel_fmt = TH_PF_420;
        mInfo.quality = mSettings.mQuality;
        mInfo.keyframe_granule_shift = 6;
        mEncoder = th_encode_alloc(&mInfo);
        for (u32 plane = 0; plane < 3; ++plane)
        {
            // Starts with black: 16 for brightness and 128 for both colours. FillPlanes writes
            // only the picture's area, so the padding keeps these values. The product is taken
            // before the shift: 320 by 192 gives 61440 bytes, and 15360 for each colour plane.
            mPlanes[plane].assign(size_t(mInfo.frame_width) * mInfo.frame_height >> (plane ? 2 : 0), plane ? 128 : 16);
        }
        th_comment comment;
        th_comment_init(&comment);
        ogg_packet packet;
        // The encoder must give out all its headers before it accepts a picture.
        while (th_encode_flushheader(mEncoder, &comment, &packet) > 0)
        {
            ogg_stream_packetin(&mPictures, &packet);
            if (packet.b_o_s)
            {
                WritePages(mPictures, true); // the first pages of all streams stand before all others
            }
        }
        th_comment_clear(&comment);
    }

    void BeginSound(Sound &sound)
    {
        vorbis_info_init(&sound.mInfo);
        vorbis_encode_init_vbr(&sound.mInfo, mSettings.mChannels, mSettings.mSampleRate, mSettings.mSoundQuality);
        vorbis_analysis_init(&sound.mEncoder, &sound.mInfo);
        vorbis_block_init(&sound.mEncoder, &sound.mBlock);
        vorbis_comment comment;
        vorbis_comment_init(&comment);
        ogg_packet packets[3];
        vorbis_analysis_headerout(&sound.mEncoder, &comment, &packets[0], &packets[1], &packets[2]);
        for (ogg_packet &packet : packets)
        {
            ogg_stream_packetin(&sound.mStream, &packet);
            if (packet.b_o_s)
            {
                // Only the first of the three headers begins the stream. It gets a page of its own
                // here; the other two wait for FlushStreams().
                WritePages(sound.mStream, true);
            }
        }
        vorbis_comment_clear(&comment);
    }

    /// frames: 0 ends the stream.
    void EncodeSound(Sound &sound, u32 frames)
    {
        vorbis_analysis_wrote(&sound.mEncoder, static_cast<int>(frames));
        ogg_packet packet;
        // Vorbis collects samples until a block is full, so one call may yield no packets or
        // several.
        while (vorbis_analysis_blockout(&sound.mEncoder, &sound.mBlock) == 1)
        {
            // No packet is requested here because the block passes through the bitrate management
            // below, which delivers the packets.
            vorbis_analysis(&sound.mBlock, nullptr);
            vorbis_bitrate_addblock(&sound.mBlock);
            while (vorbis_bitrate_flushpacket(&sound.mEncoder, &packet) == 1)
            {
                ogg_stream_packetin(&sound.mStream, &packet);
            }
        }
        WritePages(sound.mStream, false);
    }

    void WritePages(ogg_stream_state &stream, bool all)
    {
        ogg_page page;
        // Flushing also gives out pages that are only partly filled, as headers and the end of the
        // file need. Otherwise packets wait until libogg has enough for a page. The page's memory
        // belongs to the stream, so it is copied before the next call.
        while (all ? ogg_stream_flush(&stream, &page) : ogg_stream_pageout(&stream, &page))
        {
            mFile.append(reinterpret_cast<char *>(page.header), static_cast<size_t>(page.header_len));
            mFile.append(reinterpret_cast<char *>(page.body), static_cast<size_t>(page.body_len));
        }
    }

    void FillPlanes(const u8 *pixels)
    {
        const auto toByte = [](f32 value) { return static_cast<u8>(value + 0.5f); };
        for (u32 y = 0; y < mSettings.mHeight; ++y)
        {
            for (u32 x = 0; x < mSettings.mWidth; ++x)
            {
                // The source rows are mWidth pixels long, but the plane rows have the padded
                // width: 100 pixels become 112.
                const u8 *pixel = pixels + 4 * (size_t(y) * mSettings.mWidth + x);
                const f32 red = pixel[0], green = pixel[1], blue = pixel[2];
                // Video range: black gives 16 and white 235. The colour values below stay between
                // 16 and 240, so the conversion to a byte can't overflow.
                mPlanes[0][size_t(y) * mInfo.frame_width + x] =
                    toByte(16 + 0.2568f * red + 0.5041f * green + 0.0979f * blue);
                // Each block of 2 by 2 pixels takes its colour from its upper left pixel, without
                // averaging. In a frame 320 wide, pixel 2, 4 goes to place 2 * 160 + 1 = 321.
                if (x % 2 == 0 && y % 2 == 0)
                {
                    const size_t place = size_t(y / 2) * (mInfo.frame_width / 2) + x / 2;
                    mPlanes[1][place] = toByte(128 - 0.1482f * red - 0.291f * green + 0.4392f * blue);
                    mPlanes[2][place] = toByte(128 + 0.4392f * red - 0.3678f * green - 0.0714f * blue);
                }
            }
        }
    }

    FilmSettings mSettings;
    std::string mFile;

    th_info mInfo;
    th_enc_ctx *mEncoder = nullptr;
    std::vector<u8> mPlanes[3];
    ogg_stream_state mPictures;
    // Must not grow after construction: moving a Sound would break the pointers that libvorbis
    // keeps to its members.
    std::vector<Sound> mSounds;
};
}
