#include "interchange/pictures/png.h"

#include <png.h>

#include <cstring>
#include <optional>

#include "engine/terms/held_memory.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"

namespace {

using namespace std::string_view_literals;

constexpr char kKeyword[] = "ExprEncoding";
constexpr int kDepth = 8;
constexpr size_t kPixelBytes = 4;
constexpr size_t kStoredPixelBytes = 3;
constexpr size_t kBestCompression = 1032;  // what deflate can reach
// The end of the keyword, the method, and no bytes deflated.
constexpr std::string_view kEmptyCompressedText = "\0\0\x78\x9C\3\0\0\0\0\1"sv;

// One reading or writing. No exception may pass through the library: a callback notes what went
// wrong and takes the library's way out, which leads back into run().
class PngSession {
 public:
  // Without input, it writes.
  explicit PngSession(std::optional<std::string_view> input) : input_(input) {
    const auto create = input ? png_create_read_struct : png_create_write_struct;
    png = create(PNG_LIBPNG_VER_STRING, this, onError, [](png_structp, png_const_charp) {});
    if (!png)
      oRaiseError(Message::PngError,
                  input ? "png_create_read_struct failed" : "create_write failed");
    info = png_create_info_struct(png);
    if (!info) {
      freePngState();
      oRaiseError(Message::PngError, input ? "read_info_ptr failed" : "create_write_info failed");
    }
    if (input) {
      png_set_read_fn(png, this, onRead);
      png_set_read_status_fn(png, onRow);
    } else {
      png_set_write_fn(png, this, onWrite, [](png_structp) {});
      png_set_write_status_fn(png, onRow);
    }
  }
  PngSession(const PngSession&) = delete;
  ~PngSession() { freePngState(); }

  // The calls must hold nothing that needs destroying.
  template <class Calls>
  void run(Calls calls) {
    if (setjmp(png_jmpbuf(png)) == 0) return calls();
    if (interruption_ != Message::None) oRaiseError(interruption_);
    oRaiseError(Message::PngError, detail_);
  }

  png_structp png = nullptr;
  png_infop info = nullptr;
  std::string output;

 private:
  static PngSession& of(png_structp png) {
    return *static_cast<PngSession*>(png_get_error_ptr(png));
  }

  static void onError(png_structp png, png_const_charp message) {
    std::strncpy(of(png).detail_, message, sizeof detail_ - 1);
    png_longjmp(png, 1);
  }

  template <class Work>
  static void guard(png_structp png, Work work) {
    try {
      return work();
    } catch (const oError& error) {
      of(png).interruption_ = error.id;
    } catch (const std::bad_alloc&) {
      of(png).interruption_ = Message::OutOfMemory;
    }
    png_longjmp(png, 1);
  }

  static void onRead(png_structp png, png_bytep bytes, size_t count) {
    std::string_view& input = *of(png).input_;
    if (count > input.size()) png_error(png, "Read Error");
    input.remove_prefix(input.copy(reinterpret_cast<char*>(bytes), count));
  }

  static void onWrite(png_structp png, png_bytep bytes, size_t count) {
    guard(png, [&] { of(png).output.append(reinterpret_cast<const char*>(bytes), count); });
  }

  static void onRow(png_structp png, png_uint_32, int) { guard(png, oPollUserBreak); }

  void freePngState() {
    if (input_)
      png_destroy_read_struct(&png, &info, nullptr);
    else
      png_destroy_write_struct(&png, &info);
  }

  std::optional<std::string_view> input_;
  Message interruption_ = Message::None;
  char detail_[256] = {};
};

std::vector<png_bytep> RowPointers(const PixelRows& pixels) {
  std::vector<png_bytep> rows(pixels.size.height);
  for (size_t y = 0; y < rows.size(); ++y)
    rows[y] = const_cast<png_bytep>(pixels.bytes.data()) + y * pixels.size.width * kPixelBytes;
  return rows;
}

PixelRows ReadPixels(PngSession& session, size_t fileBytes,
                     std::optional<platform::Size> expected) {
  const png_structp png = session.png;
  const png_infop info = session.info;
  session.run([&] { png_read_info(png, info); });
  if (png_get_bit_depth(png, info) != kDepth || png_get_color_type(png, info) != PNG_COLOR_TYPE_RGB)
    oRaiseError(Message::PngError, "bit depth or color type unusable");
  PixelRows pixels{{int(png_get_image_width(png, info)), int(png_get_image_height(png, info))}};
  if (expected && pixels.size != *expected)
    oRaiseError(Message::PngError, "height or width don't conform to other clues");
  const size_t count = size_t(pixels.size.width) * pixels.size.height;
  if (count * kStoredPixelBytes / kBestCompression > fileBytes)
    oRaiseError(Message::PngError, "Not enough image data");

  // The rows, and the picture that is to be made of them.
  const HeldMemory whileDecoding(count * (kPixelBytes + kStoredPixelBytes));
  pixels.bytes.resize(count * kPixelBytes);
  std::vector<png_bytep> rows = RowPointers(pixels);
  session.run([&] {
    png_set_filler(png, 0, PNG_FILLER_BEFORE);
    png_read_image(png, rows.data());
    png_read_end(png, info);
  });
  return pixels;
}

}  // namespace

std::string WritePng(const PixelRows& pixels, std::string_view text) {
  PngSession session(std::nullopt);
  const png_structp png = session.png;
  const png_infop info = session.info;
  std::vector<png_bytep> rows = RowPointers(pixels);
  std::string keyword = kKeyword, content(text);
  const png_text chunk{PNG_TEXT_COMPRESSION_zTXt, keyword.data(), content.data(), content.size()};
  // The library would store an empty text in a chunk of the plain kind.
  const std::string emptyChunk = keyword + std::string(kEmptyCompressedText);
  session.run([&] {
    png_set_IHDR(png, info, pixels.size.width, pixels.size.height, kDepth, PNG_COLOR_TYPE_RGB,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (!text.empty()) png_set_text(png, info, &chunk, 1);
    png_write_info(png, info);
    if (text.empty())
      png_write_chunk(png, reinterpret_cast<png_const_bytep>("zTXt"),
                      reinterpret_cast<png_const_bytep>(emptyChunk.data()), emptyChunk.size());
    png_set_filler(png, 0, PNG_FILLER_BEFORE);
    png_write_image(png, rows.data());
    png_write_end(png, info);
  });
  return std::move(session.output);
}

PixelRows ReadPngIntoPixels(std::string_view png, platform::Size expected) {
  PngSession session(png);
  // Texts are not wanted, and each could swell to megabytes.
  session.run(
      [&] { png_set_keep_unknown_chunks(session.png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1); });
  return ReadPixels(session, png.size(), expected);
}

PngContents ReadPngWithText(std::string_view png) {
  PngSession session(png);
  PngContents contents{ReadPixels(session, png.size(), std::nullopt)};
  png_textp texts = nullptr;
  const int count = png_get_text(session.png, session.info, &texts, nullptr);
  for (int i = count - 1; i >= 0; --i)
    if (std::string_view(texts[i].key) == kKeyword && texts[i].text) contents.text = texts[i].text;
  return contents;
}
