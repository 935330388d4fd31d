// Lets the host check that classes still have the layout that the public interface was generated for.
#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <vector>

#include "basalt/system/AString.h"

class ARuntimeClass;
class VerifyFieldProperties;

struct ObserverId {
  static constexpr uint32_t NONE = UINT32_MAX;
  static constexpr uint32_t GENERIC = 4;
  static int32_t s_nextGenericId;

  uint32_t m_kind = NONE;
  int32_t m_id = 0;
  bool operator==(ObserverId const& o) const = default;
};

// Observers may change the event.
struct MutableEventPolicy {
  class EventObserver {
   public:
    virtual ~EventObserver();
    virtual AString getClassName() const = 0;
    virtual void onEvent(VerifyFieldProperties& event) = 0;
  };

  class EventDispatcher {
   public:
    void registerObserver(EventObserver* observer, ObserverId id);
    void unregisterObserver(ObserverId id);
    void raise(VerifyFieldProperties& event);  // every observer once, in the order of their registration

   private:
    struct Entry {
      ObserverId m_id;
      EventObserver* m_observer;
    };
    std::mutex m_mutex;
    std::vector<Entry> m_entries;
  };
};

// The event, and what its observers reported.
class VerifyFieldProperties {
 public:
  struct TavroClass {
    ARuntimeClass const* cls = nullptr;
    bool flag0 = false, flag1 = false;
    size_t extent = 0, extentAlign = 0;  // of the data; plain value classes only
    bool dataEndsShort = false;          // of the object's end
    char const* file = "";               // that defines the public interface
    size_t size = 0, align = 0;
  };

  // Registered for as long as it lives.
  class SelfRegisteringEventObserver : public MutableEventPolicy::EventObserver {
   public:
    SelfRegisteringEventObserver();
    ~SelfRegisteringEventObserver() override;
    SelfRegisteringEventObserver(SelfRegisteringEventObserver const&) = delete;
    void onEvent(VerifyFieldProperties& event) override { verifyFields(event); }
    virtual void verifyFields(VerifyFieldProperties& event) = 0;

   private:
    ObserverId m_id;
  };

  static MutableEventPolicy::EventDispatcher& getDispatcherStatic();

  // False, and a warning, when the class was registered with another size.
  bool verify(TavroClass const& layout);
  std::vector<TavroClass> const& getLayouts() const { return m_layouts; }

 private:
  std::vector<TavroClass> m_layouts;
};
