/*
 * Gathers class layouts reported by observers and checks their sizes against the registered
 * classes. An observer enters one shared dispatcher when it is constructed and leaves it when
 * destroyed. Raising an event passes the same object to the registered observers in turn, and a
 * call to verify on it records the layout even when the check fails.
 */
#include "basalt/objects/VerifyFieldProperties.h"

#include <atomic>

#include "basalt/Objects.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VerifyFieldProperties";

int32_t ObserverId::s_nextGenericId = 0;

MutableEventPolicy::EventObserver::~EventObserver() = default;

void MutableEventPolicy::EventDispatcher::registerObserver(EventObserver* observer, ObserverId id) {
  std::scoped_lock lock(m_mutex);
  m_entries.push_back({id, observer});
}

void MutableEventPolicy::EventDispatcher::unregisterObserver(ObserverId id) {
  std::scoped_lock lock(m_mutex);
  std::erase_if(m_entries, [&](Entry const& entry) { return entry.m_id == id; });
}

void MutableEventPolicy::EventDispatcher::raise(VerifyFieldProperties& event) {
  // The mutex isn't recursive and stays locked during the callbacks, so onEvent must not register,
  // unregister or raise on this dispatcher.
  std::scoped_lock lock(m_mutex);
  for (Entry const& entry : m_entries) entry.m_observer->onEvent(event);
}

VerifyFieldProperties::SelfRegisteringEventObserver::SelfRegisteringEventObserver()
    : m_id{ObserverId::GENERIC, std::atomic_ref(ObserverId::s_nextGenericId)++} {
  getDispatcherStatic().registerObserver(this, m_id);
}

VerifyFieldProperties::SelfRegisteringEventObserver::~SelfRegisteringEventObserver() {
  if (m_id.m_kind != ObserverId::NONE) getDispatcherStatic().unregisterObserver(m_id);
}

MutableEventPolicy::EventDispatcher& VerifyFieldProperties::getDispatcherStatic() {
  // Constructed on first use, so static observers can register before main in whatever order they
  // are initialized.
  static MutableEventPolicy::EventDispatcher dispatcher;
  return dispatcher;
}

bool VerifyFieldProperties::verify(TavroClass const& layout) {
  m_layouts.push_back(layout);
  if (layout.cls && layout.cls->getSize() == layout.size) return true;
  return A_FAIL(false, 8, "Layout of %s does not match %s.", layout.cls ? layout.cls->getName() : "a class",
                layout.file);
}
