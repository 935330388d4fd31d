#include <cstdarg>
#include <map>
#include <mutex>

#include "basalt/Host.h"
#include "basalt/containers/Immortal.h"
#include "basalt/system/AString.h"
#include "basalt/system/Format.h"

namespace {

struct Texts {
  std::mutex m_mutex;
  std::map<int, AString> m_formats{{54132, "%s: %d (face set %d)"}};  // until the host supplies its own
};

AString findFormat(int resourceId) {
  Texts& texts = getImmortal<Texts>();
  std::scoped_lock const lock(texts.m_mutex);
  auto const found = texts.m_formats.find(resourceId);
  return found == texts.m_formats.end() ? AString() : found->second;
}

}

void HostResources::setText(int resourceId, AString const& format) {
  Texts& texts = getImmortal<Texts>();
  std::scoped_lock const lock(texts.m_mutex);
  texts.m_formats[resourceId] = format;
}

AString AString::formatRes(int resourceId, ...) {
  AString const format = findFormat(resourceId);
  va_list args;
  va_start(args, resourceId);
  std::string text = formatText(format.c_str(), args);
  va_end(args);
  return text;
}
