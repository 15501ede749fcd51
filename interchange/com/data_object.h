// Data that is offered in several formats, and the media in which it is handed over.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "interchange/com/formats.h"
#include "interchange/com/storage.h"
#include "interchange/com/unknown.h"
#include "platform/drawing/bitmap.h"
#include "platform/metafile/metafile.h"

enum : uint32_t {
  DVASPECT_CONTENT = 1,
  DVASPECT_THUMBNAIL = 2,
  DVASPECT_ICON = 4,
  DVASPECT_DOCPRINT = 8,
};

enum : uint32_t {
  TYMED_NULL = 0,
  TYMED_HGLOBAL = 1,
  TYMED_FILE = 2,
  TYMED_ISTREAM = 4,
  TYMED_ISTORAGE = 8,
  TYMED_GDI = 16,
  TYMED_MFPICT = 32,
  TYMED_ENHMF = 64,
};

enum : uint32_t { DATADIR_GET = 1, DATADIR_SET = 2 };

// A block of bytes that goes with its last holder.
using HGLOBAL = std::shared_ptr<const std::string>;

inline HGLOBAL NewGlobalBlock(std::string bytes) {
  return std::make_shared<const std::string>(std::move(bytes));
}

using METAFILEPICT = platform::MetafilePicture;

struct FORMATETC {
  CLIPFORMAT cfFormat = 0;
  HGLOBAL ptd;  // describes a target device
  uint32_t dwAspect = DVASPECT_CONTENT;
  int32_t lindex = -1;
  uint32_t tymed = TYMED_HGLOBAL;

  friend bool operator==(const FORMATETC&, const FORMATETC&) = default;
};

// The whole content, for no device in particular.
inline FORMATETC ContentFormat(CLIPFORMAT format, uint32_t tymed = TYMED_HGLOBAL) {
  return {.cfFormat = format, .tymed = tymed};
}

// `tymed` says which member is filled. A copy shares the contents and holds references of its own,
// and a medium releases what it holds when it goes.
struct STGMEDIUM {
  uint32_t tymed = TYMED_NULL;
  HGLOBAL hGlobal;
  Counted<IStream> pstm;
  Counted<IStorage> pstg;
  std::shared_ptr<const platform::Bitmap> hBitmap;
  std::shared_ptr<const METAFILEPICT> hMetaFilePict;
  HGLOBAL hEnhMetaFile;
  Counted<IUnknown> pUnkForRelease;  // the giver, when it wants to live as long as the medium
};

inline STGMEDIUM GlobalMedium(std::string bytes) {
  return {.tymed = TYMED_HGLOBAL, .hGlobal = NewGlobalBlock(std::move(bytes))};
}
inline STGMEDIUM StorageMedium(Counted<IStorage> storage) {
  return {.tymed = TYMED_ISTORAGE, .pstg = std::move(storage)};
}
inline STGMEDIUM BitmapMedium(platform::Bitmap bitmap) {
  return {.tymed = TYMED_GDI, .hBitmap = std::make_shared<platform::Bitmap>(std::move(bitmap))};
}
inline STGMEDIUM MetafileMedium(METAFILEPICT picture) {
  return {.tymed = TYMED_MFPICT,
          .hMetaFilePict = std::make_shared<METAFILEPICT>(std::move(picture))};
}
inline STGMEDIUM EnhMetafileMedium(std::string bytes) {
  return {.tymed = TYMED_ENHMF, .hEnhMetaFile = NewGlobalBlock(std::move(bytes))};
}

class IEnumFORMATETC : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x103);

  virtual HRESULT Next(uint32_t count, FORMATETC* formats, uint32_t* fetched) = 0;
  virtual HRESULT Skip(uint32_t count) = 0;
  virtual HRESULT Reset() = 0;
  virtual HRESULT Clone(Counted<IEnumFORMATETC>& clone) = 0;
};

class IAdviseSink;
class IEnumSTATDATA;

class IDataObject : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x10E);

  virtual HRESULT GetData(const FORMATETC& request, STGMEDIUM& medium) = 0;
  virtual HRESULT GetDataHere(const FORMATETC& request, STGMEDIUM& medium) = 0;
  virtual HRESULT QueryGetData(const FORMATETC& request) = 0;
  virtual HRESULT GetCanonicalFormatEtc(const FORMATETC* given, FORMATETC* canonical) = 0;
  // With `release`, the object keeps the medium's contents.
  virtual HRESULT SetData(const FORMATETC* format, const STGMEDIUM* medium, bool release) = 0;
  virtual HRESULT EnumFormatEtc(uint32_t direction, Counted<IEnumFORMATETC>& formats) = 0;
  virtual HRESULT DAdvise(const FORMATETC& format, uint32_t flags, IAdviseSink* sink,
                          uint32_t& connection) = 0;
  virtual HRESULT DUnadvise(uint32_t connection) = 0;
  virtual HRESULT EnumDAdvise(Counted<IEnumSTATDATA>& connections) = 0;
};
