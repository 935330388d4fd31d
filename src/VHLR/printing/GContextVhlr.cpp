/*
 * Sets up and ends the draw context, hands out its outputs and keeps its settings in step with
 * those of the host. Drawing code asks output() or solidOutput() for the place its geometry goes
 * to; both are made on first use and then kept. With clipping on, the caller gets a wrapper around
 * the same output instead. Most other methods forward to the host, and reset() also clears the
 * attributes that are kept here.
 */
#include "VHLR/printing/GContextVhlr.h"

#include "VHLR/printing/GOutputGdiVhlr.h"
#include "VHLR/printing/GOutputVhlrPrint.h"
#include "VHLR/printing/GProcessorVhlr.h"

// What the host needn't be able to do itself.
static constexpr uint32_t OWN_AUX_OPERATIONS = 0x19;

// The solid pattern is never given a code or dashes here. getOrCreateLineAttr uses it for the
// lines of face fillings, whatever pattern is current.
GContextVhlr::GContextVhlr(GContext* host) : GContext(host), m_solidLinePattern(new GLinePatternVhlr) {}

GContextVhlr::~GContextVhlr() {
  // The tracing tasks of a viewport that was abandoned end first.
  m_processor.reset();
  m_outputVhlr.reset();
  // Lists that were moved to files would otherwise leave these behind.
  deleteLists();
}

// Outputs

GOutput* GContextVhlr::output() {
  // The plain output is made before the clipping is looked at, because the wrapper below is given
  // a bare pointer to it. It must not be replaced while the wrapper exists. Clipping is checked at
  // each call, so an output obtained earlier doesn't follow a change of the clipping node.
  if (!m_output) m_output = std::make_unique<GOutputGdiVhlr>(this);
  if (!getClippingNode().isOn()) return m_output.get();
  if (!m_clippedOutput) m_clippedOutput = std::make_unique<GClippedOutput>(this, m_output.get());
  return m_clippedOutput.get();
}

GOutput* GContextVhlr::solidOutput() {
  if (!m_solidOutput) m_solidOutput = std::make_unique<GSolidOutputGdiVhlr>(this);
  if (!getClippingNode().isOn()) return m_solidOutput.get();
  if (!m_clippedSolidOutput) m_clippedSolidOutput = std::make_unique<GClippedOutput>(this, m_solidOutput.get());
  return m_clippedSolidOutput.get();
}

// Settings, which the host shares

void GContextVhlr::setViewRect(int width, int height) {
  // Set on both, since this context answers from its own copy while the host draws with its own.
  GContext::setViewRect(width, height);
  m_host->setViewRect(width, height);
}

void GContextVhlr::setDpi(double dpi) {
  GContext::setDpi(dpi);
  m_host->setDpi(dpi);
}

void GContextVhlr::setContextType(int type) {
  GContext::setContextType(type);
  m_host->setContextType(type);
}

void GContextVhlr::setCanvasAlgoType(int type) {
  GContext::setCanvasAlgoType(type);
  m_host->setCanvasAlgoType(type);
}

uint32_t GContextVhlr::getAuxOperations() const { return m_host->getAuxOperations() | OWN_AUX_OPERATIONS; }

// The kept pattern node and m_crLinePattern have to be cleared together: drawLinePatternNode skips
// a node whose id equals the kept one and would then leave the wrong pattern in place.
void GContextVhlr::reset() {
  m_host->reset();
  m_crInfo = GContextInfoGdi();
  m_crLinePattern = nullptr;
}

// What needs no hidden-line work goes to the host as it is.

void GContextVhlr::flush() { m_host->flush(); }
void GContextVhlr::drawBegin() { m_host->drawBegin(); }
void GContextVhlr::drawEnd() { m_host->drawEnd(); }

void GContextVhlr::clearBackground(CRect const& rect, uint32_t color) { m_host->clearBackground(rect, color); }
void GContextVhlr::drawBackground(ARasterImage* image, CRect const& from, CRect const& to, VectorizationType type) {
  m_host->drawBackground(image, from, to, type);
}

GRenderResults GContextVhlr::drawCanvasNodeBegin(GCanvasRenderNode const& node) {
  m_host->drawCanvasNodeBegin(node);
  return GRenderOk;
}
GRenderResults GContextVhlr::drawCanvasNodeEnd(GCanvasRenderNode const& node) {
  m_host->drawCanvasNodeEnd(node);
  return GRenderOk;
}

// Unlike the brackets above, which report success regardless, this and the next method return the
// host's own answer.
GRenderResults GContextVhlr::drawImposterNode(GImposterRenderNode const& node) {
  return m_host->drawImposterNode(node);
}
GRenderResults GContextVhlr::drawDirectContext3DNode(GDirectContext3DRenderNode const& node) {
  return m_host->drawDirectContext3DNode(node);
}
