/*
 * Formats text, indents it and hands it to a sink, which alone decides where it ends: a string, a
 * file, stdout or the debug buffer. The context's lock covers the indent state and the calls to
 * its sink. The debug sink has a lock of its own, since takeDbgOutText reads it without going
 * through the context.
 */
#include "basalt/diagnostics/DumpContext.h"

#include <algorithm>
#include <cstdio>

#include "basalt/Utilities.h"
#include "basalt/containers/Immortal.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/Format.h"

struct ADumpContext::Sink {
  virtual ~Sink() = default;
  virtual void write(std::string const& text) = 0;
  virtual void flush() {}
};

namespace {

char const A_SOURCE[] = "DumpContext";

struct TextSink : ADumpContext::Sink {
  explicit TextSink(AString* text) : m_text(text) {}
  void write(std::string const& text) override { *m_text += text; }
  AString* m_text;
};

struct FileSink : ADumpContext::Sink {
  explicit FileSink(AFile* file) : m_file(file) {}
  void write(std::string const& text) override {
    if (m_failed || m_file->write(text.data(), text.size()) == ERR_SUCCESS) return;
    // From here on the sink swallows all text, so a broken file gives one warning and not one for
    // each write.
    m_failed = true;
    A_WARN(5, "A dump can't be written to its file.");
  }
  AFile* m_file;
  bool m_failed = false;
};

struct StdOutSink : ADumpContext::Sink {
  void write(std::string const& text) override { std::fwrite(text.data(), 1, text.size(), stdout); }
  void flush() override { std::fflush(stdout); }
};

struct DebugSink : ADumpContext::Sink {
  static constexpr size_t MOST = 1000000;

  void write(std::string const& text) override {
    if (DebugModes::PrintWarnings.isSet()) std::fwrite(text.data(), 1, text.size(), stderr);
    std::scoped_lock const lock(m_mutex);
    m_text += text;
    // Cutting only at twice the limit spreads the cost of moving the text: at 2000001 characters
    // the last 1000000 stay, and the next cut is a million characters away.
    if (m_text.size() > 2 * MOST) m_text.erase(0, m_text.size() - MOST);
  }
  std::string take() {
    std::scoped_lock const lock(m_mutex);
    return std::exchange(m_text, std::string());
  }

  std::mutex m_mutex;
  std::string m_text;
};

struct DebugOutput {
  // The context owns this sink; the pointer is kept to reach take(). It must be declared before
  // m_context, which is initialised from it.
  DebugSink* m_sink = std::make_unique<DebugSink>().release();
  ADumpContext m_context{Owner<ADumpContext::Sink>(m_sink)};
};

}

ADumpContext::ADumpContext(AString* text) : m_sink(std::make_unique<TextSink>(text).release()) {}

ADumpContext::ADumpContext(AFile* file) : m_sink(std::make_unique<FileSink>(file).release()) {}

ADumpContext::ADumpContext(Owner<Sink> sink) : m_sink(std::move(sink)) {}

ADumpContext::~ADumpContext() = default;

void ADumpContext::printf(char const* format, ...) {
  va_list args;
  va_start(args, format);
  std::string const text = formatText(format, args);
  va_end(args);

  std::scoped_lock const lock(m_mutex);
  std::string indented;
  for (char c : text) {
    // With an indent of 2, "a\n\nb" becomes "  a\n\n  b". m_atLineStart outlives the call, so a
    // line put together by several calls is indented once. A negative indent counts as 0.
    if (m_atLineStart && c != '\n') indented.append(std::max(m_indent, 0), ' ');
    indented += c;
    m_atLineStart = c == '\n';
  }
  m_sink->write(indented);
}

void ADumpContext::addIndent(int columns) {
  std::scoped_lock const lock(m_mutex);
  m_indent += columns;
}

void ADumpContext::flush() {
  std::scoped_lock const lock(m_mutex);
  m_sink->flush();
}

ADumpContext& dbgOut(bool, bool, bool, bool, bool) { return getImmortal<DebugOutput>().m_context; }

void dbgPrintf(char const* format, ...) {
  va_list args;
  va_start(args, format);
  std::string const text = formatText(format, args);
  va_end(args);
  // The text goes in as an argument, because a percent sign in it would otherwise be read as a
  // format.
  dbgOut().printf("%s", text.c_str());
}

AString takeDbgOutText() { return getImmortal<DebugOutput>().m_sink->take(); }

ADumpContext& stdOut() {
  static ADumpContext context{Owner<ADumpContext::Sink>(std::make_unique<StdOutSink>().release())};
  return context;
}
