/*
 * Decodes Ogg films held in memory into RGBA pictures and interleaved 16-bit sound. Opening finds
 * the streams by their first packets, feeds the three header packets of each to its decoder and
 * counts the pictures for the duration. Pictures and sound then go through two packet readers over
 * the same bytes, so that neither has to wait for the other or buffer its data. Seeking has no
 * index: it rewinds both and reads forward from the start, so its cost grows with the time asked
 * for.
 */
#include "platform/films/film_reader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ogg/ogg.h>
#include <theora/theoradec.h>
#include <vorbis/codec.h>

namespace Kovra
{
namespace
{
constexpr u32 kMostPixels = 4096 * 2304;
constexpr u32 kHeaders = 3; // of a Vorbis stream; a Theora stream has as many

/// The packets of one stream in the file.
class PacketReader
{
public:
    PacketReader()
    {
        ogg_sync_init(&mSync);
        ogg_stream_init(&mStream, 0);
    }
    ~PacketReader()
    {
        ogg_stream_clear(&mStream);
        ogg_sync_clear(&mSync);
    }
    PacketReader(const PacketReader &) = delete;
    PacketReader &operator=(const PacketReader &) = delete;

    // Starts again at the first byte. Both states are reset, so nothing buffered from an earlier
    // position or stream is left over.
    void Begin(Span<const u8> file, i32 serial)
    {
        mFile = file;
        mPosition = 0;
        ogg_sync_reset(&mSync);
        ogg_stream_reset_serialno(&mStream, serial);
    }

    /// Valid until the next one is read. Damaged parts of the file are passed over.
    bool Read(ogg_packet &outPacket)
    {
        for (;;)
        {
            // 1 is a packet, 0 asks for another page, and a negative result reports a gap, after
            // which the next call goes on behind it.
            const int result = ogg_stream_packetout(&mStream, &outPacket);
            if (result == 1)
            {
                return true;
            }
            ogg_page page;
            if (result == 0 && !ReadPage(page))
            {
                return false;
            }
            // Pages of other streams are dropped here, which lets each reader walk the whole file
            // alone.
            if (result == 0 && ogg_page_serialno(&page) == mStream.serialno)
            {
                ogg_stream_pagein(&mStream, &page);
            }
        }
    }

    // Returns the next page of whichever stream. The page points into the buffer of mSync and is
    // valid only until the next call.
    bool ReadPage(ogg_page &outPage)
    {
        constexpr u32 kPart = 16384;
        int result;
        // 0 asks for more bytes; a negative result means that bytes were skipped to find a page
        // again, so it is tried once more without feeding.
        while ((result = ogg_sync_pageout(&mSync, &outPage)) != 1)
        {
            // The last part is shorter. At the end of the file the size is 0, no buffer is asked
            // for, and the loop ends with false.
            const u32 size = std::min(kPart, mFile.mCount - mPosition);
            char *buffer = result == 0 && size > 0 ? ogg_sync_buffer(&mSync, size) : nullptr;
            if (buffer)
            {
                std::memcpy(buffer, mFile.mData + mPosition, size);
                ogg_sync_wrote(&mSync, size);
                mPosition += size;
            }
            else if (result == 0)
            {
                return false;
            }
        }
        return true;
    }

private:
    Span<const u8> mFile;
    u32 mPosition = 0;
    ogg_sync_state mSync;
    ogg_stream_state mStream;
};
}

// State of the libraries for one film. The bytes belong to the caller, while all the decoder
// states are owned here and freed by the destructor, whether opening succeeded or not.
struct FilmReader::Decoder
{
    Span<const u8> mFile;

    PacketReader mPictures;
    i32 mPictureSerial = -1;
    th_info mPictureInfo;
    th_comment mPictureComment;
    th_setup_info *mPictureSetup = nullptr;
    th_dec_ctx *mPictureDecoder = nullptr;
    bool mHasPicture = false; // has decoded one, which a repeated one shows again

    PacketReader mSound;
    i32 mSoundSerial = -1;
    vorbis_info mSoundInfo;
    vorbis_comment mSoundComment;
    vorbis_dsp_state mSoundState;
    vorbis_block mSoundBlock;
    bool mHasSound = false;

    Decoder()
    {
        th_info_init(&mPictureInfo);
        th_comment_init(&mPictureComment);
        vorbis_info_init(&mSoundInfo);
        vorbis_comment_init(&mSoundComment);
    }

    ~Decoder()
    {
        // The block and the synthesis state exist only if OpenSound got that far. They go before
        // mSoundInfo, which the synthesis state refers to.
        if (mHasSound)
        {
            vorbis_block_clear(&mSoundBlock);
            vorbis_dsp_clear(&mSoundState);
        }
        vorbis_comment_clear(&mSoundComment);
        vorbis_info_clear(&mSoundInfo);
        th_decode_free(mPictureDecoder);
        th_setup_free(mPictureSetup);
        th_comment_clear(&mPictureComment);
        th_info_clear(&mPictureInfo);
    }

    // Needs mFile and mPictureSerial. Leaves mPictures just behind the headers, at the first
    // picture.
    bool OpenPictures()
    {
        mPictures.Begin(mFile, mPictureSerial);
        ogg_packet packet;
        for (u32 header = 0; header < kHeaders; ++header)
        {
            // Positive means that a header was taken; 0 would already be picture data, which is
            // too early here.
            if (!mPictures.Read(packet) ||
                th_decode_headerin(&mPictureInfo, &mPictureComment, &mPictureSetup, &packet) <= 0)
            {
                return false;
            }
        }
        const th_info &info = mPictureInfo;
        // Tells whether the picture format is usable and has nothing to do with audio. The frame
        // rate is a divisor later, and the product is taken in 64 bits so that large sizes can't
        // wrap past the limit.
        const bool isSound = info.pic_width > 0 && info.pic_height > 0 && info.fps_numerator > 0 &&
                             info.fps_denominator > 0 && u64(info.frame_width) * info.frame_height <= kMostPixels;
        mPictureDecoder = isSound ? th_decode_alloc(&mPictureInfo, mPictureSetup) : nullptr;
        return mPictureDecoder != nullptr;
    }

    bool OpenSound()
    {
        mSound.Begin(mFile, mSoundSerial);
        ogg_packet packet;
        for (u32 header = 0; header < kHeaders; ++header)
        {
            if (!mSound.Read(packet) || vorbis_synthesis_headerin(&mSoundInfo, &mSoundComment, &packet) != 0)
            {
                return false;
            }
        }
        mHasSound = vorbis_synthesis_init(&mSoundState, &mSoundInfo) == 0;
        return mHasSound && vorbis_block_init(&mSoundState, &mSoundBlock) == 0;
    }
};

FilmReader::FilmReader() : mDecoder(new Decoder) {}

FilmReader::~FilmReader()
{
    delete mDecoder;
}

static bool BeginsWith(const ogg_packet &packet, const char *magic, u32 length)
{
    return packet.bytes >= static_cast<long>(length) && std::memcmp(packet.packet, magic, length) == 0;
}

/// Each stream begins with a page of its own, before all others. The last page of the pictures tells how many there
/// are.
bool FilmReader::FindStreams(u32 soundTrack)
{
    // A reader of its own, so the positions of the two in the decoder are untouched. Only its
    // pages are used, which makes the serial 0 irrelevant.
    PacketReader file;
    file.Begin(mDecoder->mFile, 0);
    ogg_page page;
    while (file.ReadPage(page))
    {
        if (!ogg_page_bos(&page))
        {
            continue;
        }
        const i32 serial = ogg_page_serialno(&page);
        ogg_stream_state stream;
        ogg_packet packet;
        ogg_stream_init(&stream, serial);
        ogg_stream_pagein(&stream, &page);
        if (ogg_stream_packetout(&stream, &packet) == 1)
        {
            // The first Theora stream wins; later ones are ignored.
            if (BeginsWith(packet, "\x80theora", 7) && mDecoder->mPictureSerial == -1)
            {
                mDecoder->mPictureSerial = serial;
            }
            else if (BeginsWith(packet, "\x01vorbis", 7) && mFormat.mSoundTracks++ <= soundTrack)
            {
                mDecoder->mSoundSerial = serial;
            }
        }
        ogg_stream_clear(&stream);
    }
    return mDecoder->mPictureSerial != -1;
}

/// Counts the pictures without decoding them.
static u32 CountPictures(Span<const u8> file, i32 serial)
{
    PacketReader packets;
    packets.Begin(file, serial);
    ogg_packet packet;
    u32 count = 0;
    while (packets.Read(packet))
    {
        ++count;
    }
    // The headers are packets too: 243 packets are 240 pictures.
    return count > kHeaders ? count - kHeaders : 0;
}

bool FilmReader::Open(Span<const u8> file, u32 soundTrack)
{
    mDecoder->mFile = file;
    if (!FindStreams(soundTrack) || !mDecoder->OpenPictures())
    {
        return false;
    }
    const th_info &info = mDecoder->mPictureInfo;
    mFormat.mWidth = info.pic_width;
    mFormat.mHeight = info.pic_height;
    mFormat.mFrameRate = static_cast<f32>(info.fps_numerator) / static_cast<f32>(info.fps_denominator);
    // 240 pictures at 24 per second last 10 seconds.
    mFormat.mDuration = static_cast<f32>(CountPictures(file, mDecoder->mPictureSerial)) / mFormat.mFrameRate;
    // Sound that can't be opened doesn't spoil the film: mChannels stays 0, and it plays silently.
    if (mDecoder->mSoundSerial != -1 && mDecoder->OpenSound())
    {
        mFormat.mChannels = static_cast<u32>(mDecoder->mSoundInfo.channels);
        mFormat.mSampleRate = static_cast<u32>(mDecoder->mSoundInfo.rate);
    }
    return mFormat.mDuration > 0;
}

// Drops the 8 fractional bits of the fixed-point sums and limits the result, since strong colours
// can leave the range on either side.
static u8 ToByte(i32 value)
{
    return static_cast<u8>(std::clamp(value >> 8, 0, 255));
}

/// Converts from the colour range of television, 16 to 235.
static void ConvertPicture(const th_info &info, const th_ycbcr_buffer &planes, u8 *pixels)
{
    // Only 4:4:4 has colour for each column; the other formats share it between two. Only 4:2:0
    // shares it between two rows as well.
    const u32 acrossShift = info.pixel_fmt == TH_PF_444 ? 0 : 1;
    const u32 downShift = info.pixel_fmt == TH_PF_420 ? 1 : 0;
    for (u32 row = 0; row < info.pic_height; ++row)
    {
        const u32 y = info.pic_y + row;
        // The visible part starts at pic_x, pic_y within the padded frame. The 64-bit signed
        // product keeps a negative stride correct, which unsigned arithmetic would not.
        const u8 *lights = planes[0].data + static_cast<i64>(y) * planes[0].stride + info.pic_x;
        const u8 *blues = planes[1].data + static_cast<i64>(y >> downShift) * planes[1].stride;
        const u8 *reds = planes[2].data + static_cast<i64>(y >> downShift) * planes[2].stride;
        for (u32 column = 0; column < info.pic_width; ++column, pixels += 4)
        {
            // The offset is added before halving, so that an odd pic_x still finds the right
            // colour sample.
            const u32 x = (info.pic_x + column) >> acrossShift;
            // Factors are in 256ths, and 128 rounds. 16 gives 128, which becomes 0; 235 gives 298
            // * 219 + 128 = 65390, which becomes 255.
            const i32 light = 298 * (lights[column] - 16) + 128;
            const i32 blue = blues[x] - 128;
            const i32 red = reds[x] - 128;
            pixels[0] = ToByte(light + 409 * red);
            pixels[1] = ToByte(light - 100 * blue - 208 * red);
            pixels[2] = ToByte(light + 516 * blue);
            pixels[3] = 255;
        }
    }
}

bool FilmReader::ReadPicture(u8 *pixels)
{
    ogg_packet packet;
    if (!mDecoder->mPictures.Read(packet))
    {
        return false;
    }
    // Counts damaged pictures as well, as CountPictures does, so the time stays in step with the
    // file.
    ++mPicture;
    // A picture that can't be decoded is left out: the one before it stays.
    const int result = th_decode_packetin(mDecoder->mPictureDecoder, &packet, nullptr);
    mDecoder->mHasPicture |= result == 0;
    th_ycbcr_buffer planes;
    // Skipping saves only the conversion: the packet is decoded in any case because later pictures
    // build on it. Until a first picture has been decoded, `pixels` is left as it was.
    if (pixels && mDecoder->mHasPicture && th_decode_ycbcr_out(mDecoder->mPictureDecoder, planes) == 0)
    {
        ConvertPicture(mDecoder->mPictureInfo, planes, pixels);
    }
    return true;
}

bool FilmReader::ReadSound(DynamicArray<i16> &samples)
{
    if (mFormat.mChannels == 0)
    {
        return false;
    }
    const u32 before = samples.GetCount();
    ogg_packet packet;
    // A packet may yield no samples, as the first one after a start does, because Vorbis overlaps
    // neighbouring blocks. Reading goes on until something was appended or the stream ends.
    while (samples.GetCount() == before)
    {
        if (!mDecoder->mSound.Read(packet))
        {
            return false;
        }
        if (vorbis_synthesis(&mDecoder->mSoundBlock, &packet) == 0)
        {
            vorbis_synthesis_blockin(&mDecoder->mSoundState, &mDecoder->mSoundBlock);
        }
        f32 **channels;
        const int frames = vorbis_synthesis_pcmout(&mDecoder->mSoundState, &channels);
        for (int frame = 0; frame < frames; ++frame)
        {
            for (u32 channel = 0; channel < mFormat.mChannels; ++channel)
            {
                // The decoder may overshoot 1, which would overflow 16 bits. 0.5 becomes 16384,
                // and -1 becomes -32767.
                const f32 value = std::clamp(channels[channel][frame], -1.0f, 1.0f) * 32767;
                samples.GrowAndAppend(static_cast<i16>(std::lround(value)));
            }
        }
        // Marks the samples as used; otherwise the next call would return them again.
        vorbis_synthesis_read(&mDecoder->mSoundState, frames);
    }
    return true;
}

// Goes back to the first picture and the first sound packet. The headers are read past without
// decoding, since the decoders still hold what they said.
void FilmReader::Rewind()
{
    ogg_packet packet;
    mDecoder->mPictures.Begin(mDecoder->mFile, mDecoder->mPictureSerial);
    mDecoder->mSound.Begin(mDecoder->mFile, mDecoder->mSoundSerial);
    for (u32 header = 0; header < kHeaders; ++header)
    {
        mDecoder->mPictures.Read(packet);
        if (mFormat.mChannels > 0)
        {
            mDecoder->mSound.Read(packet);
        }
    }
    if (mFormat.mChannels > 0)
    {
        // Drops the half block kept for overlapping, which belongs to the old position.
        vorbis_synthesis_restart(&mDecoder->mSoundState);
    }
    mPicture = 0;
}

void FilmReader::Seek(f32 seconds)
{
    // 2.5 seconds at 30 pictures per second is picture 75. If the last key picture is 64, then 0
    // to 63 are passed over, 64 to 74 are decoded, and 75 is the next to be read.
    const auto wanted = static_cast<u32>(std::max(seconds, 0.0f) * mFormat.mFrameRate);
    // Decoding can only begin with a key picture: the last one up to there.
    Rewind();
    u32 key = 0;
    ogg_packet packet;
    for (u32 picture = 0; picture <= wanted && mDecoder->mPictures.Read(packet); ++picture)
    {
        key = th_packet_iskeyframe(&packet) == 1 ? picture : key;
    }
    // The search has used up the packets, so the second pass starts over.
    Rewind();
    for (; mPicture < key && mDecoder->mPictures.Read(packet); ++mPicture)
    {
    }
    while (mPicture < wanted && ReadPicture(nullptr))
    {
    }
    // In f64, because f32 holds whole numbers exactly only up to 16777216, less than six minutes
    // at 48000 Hz. Without sound the rate is 0, so the loop below doesn't run.
    const auto target = static_cast<u64>(static_cast<f64>(std::max(seconds, 0.0f)) * mFormat.mSampleRate);
    DynamicArray<i16> passed;
    // Drops all that one call of ReadSound yields at a time, so the sound continues at the first
    // such boundary at or after the target.
    for (u64 frames = 0; frames < target && ReadSound(passed); passed.TruncateArray(0))
    {
        frames += passed.GetCount() / mFormat.mChannels;
    }
}
}
