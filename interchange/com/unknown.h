// Objects that count their references and are asked for their interfaces by identifier.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "interchange/com/results.h"

struct GUID {
  uint32_t data1 = 0;
  uint16_t data2 = 0;
  uint16_t data3 = 0;
  std::array<uint8_t, 8> data4{};

  friend constexpr bool operator==(const GUID&, const GUID&) = default;
};

constexpr bool SameGuid(const GUID& a, const GUID& b) { return a == b; }

// The standard interfaces differ in their first number only.
constexpr GUID StandardGuid(uint32_t number) {
  return {number, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
}

// As it is stored: the three numbers with their low bytes first.
inline constexpr size_t kGuidSize = 16;
std::string GuidBytes(const GUID& guid);
std::optional<GUID> GuidFromBytes(std::string_view bytes);  // from the first sixteen

class IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x000);

  // The answer comes with a reference of its own; null with E_NOINTERFACE.
  virtual HRESULT QueryInterface(const GUID& iid, void** answer) = 0;
  virtual int AddRef() = 0;  // both give the new count
  virtual int Release() = 0;

 protected:
  virtual ~IUnknown() = default;
};

// One reference. Methods hand an interface out through a Counted& and borrow a plain pointer.
template <class T>
class Counted {
 public:
  Counted() = default;
  Counted(std::nullptr_t) {}
  Counted(T* object) : object_(object) {
    if (object_) object_->AddRef();
  }
  Counted(const Counted& other) : Counted(other.object_) {}
  Counted(Counted&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class Derived>
  Counted(const Counted<Derived>& other) : Counted(other.get()) {}
  Counted& operator=(Counted other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Counted() {
    if (object_) object_->Release();
  }

  // Takes over a reference that has been counted already.
  static Counted adopt(T* object) {
    Counted counted;
    counted.object_ = object;
    return counted;
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_; }

 private:
  T* object_ = nullptr;
};

// Null when the object is null or lacks the interface.
template <class Interface>
Counted<Interface> Query(IUnknown* object) {
  void* answer = nullptr;
  if (!object || Failed(object->QueryInterface(Interface::kIid, &answer))) return nullptr;
  return Counted<Interface>::adopt(static_cast<Interface*>(answer));
}

// The two ends of a QueryInterface.
template <class Interface>
HRESULT AnswerWith(Interface* found, void** answer) {
  found->AddRef();
  *answer = found;
  return S_OK;
}
inline HRESULT NoSuchInterface(void** answer) {
  *answer = nullptr;
  return E_NOINTERFACE;
}

// The base of an object that has just one interface. It is made with new, starts at a count of 0
// and goes with its last reference.
template <class Interface>
class CountedObject : public Interface {
 public:
  HRESULT QueryInterface(const GUID& iid, void** answer) override {
    if (SameGuid(iid, IUnknown::kIid)) return AnswerWith<IUnknown>(this, answer);
    if (SameGuid(iid, Interface::kIid)) return AnswerWith<Interface>(this, answer);
    return NoSuchInterface(answer);
  }
  int AddRef() override { return ++m_cRef; }
  int Release() override {
    const int left = --m_cRef;
    if (left == 0) delete this;
    return left;
  }

 private:
  int m_cRef = 0;
};

// Names are UTF-8 here and UTF-16 in the interfaces. None for text that is ill-formed.
std::optional<std::u16string> WideText(std::string_view text);
std::optional<std::string> MultiByteText(std::u16string_view wide);
// The same into a buffer. The terminator is written when it fits; false when it does not.
bool CopyAnsiToWide(std::span<char16_t> wide, std::string_view text);      // not called yet
bool WideToMultiByteCopy(std::span<char> text, std::u16string_view wide);  // not called yet
