#include "topology/DebugDraw.h"

#include <type_traits>

#include "basalt/Text.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/Modules.h"
#include "faceops/construction/EnvelopeFace.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

namespace {

constexpr char PICTOR[] = "Pictor", MORFBASE[] = "Morfbase.dll";

template <class Entry>
Entry* findEntry(char const* module, char const* name) {
  ADynamicLinkLibrary const* const library = ADynamicLinkLibrary::loadLibrary(module);
  return library ? reinterpret_cast<Entry*>(library->getProcAddress(name)) : nullptr;
}

template <class Result, class... Args>
int draw(Result (*entry)(Args...), std::type_identity_t<Args>... args) {
  if (!entry) return 1;
  try {
    if constexpr (std::is_void_v<Result>) {
      entry(args...);
      return 0;
    } else {
      return entry(args...);
    }
  } catch (...) {
    return 1;
  }
}

}

int dbgDrawGNode(GNode const* node) {
  static auto* const entry = findEntry<int(GNode const*)>(PICTOR, "dbgDrawGNode");
  return draw(entry, node);
}

int dbgDrawCurve(GCurve const* curve, int option) {
  static auto* const entry = findEntry<int(GCurve const*, int)>(PICTOR, "dbgDrawCurveInternal");
  return draw(entry, curve, option);
}

int dbgDrawCurveLoop(CurveLoop const* loop) {
  static auto* const entry = findEntry<Err(CurveLoop const*)>(MORFBASE, "dbgDrawCurveLoopInternal");
  return draw(entry, loop);
}

int dbgDrawEdge(Edge const* edge) {
  static auto* const entry = findEntry<int(GEdge const*)>(PICTOR, "dbgDrawEdgeInternal");
  return draw(entry, edge);
}

int dbgDrawEdgeLoop(EdgeLoop const* loop) {
  static auto* const entry = findEntry<void(GEdgeLoop const*)>(MORFBASE, "dbgDrawEdgeLoopInternal");
  return draw(entry, loop);
}

int dbgDrawFace(Face const* face) {
  static auto* const entry = findEntry<int(GFace const*)>(PICTOR, "dbgDrawFaceInternal");
  return draw(entry, face);
}

int dbgDrawOutline(Outline const* outline) {
  static auto* const entry = findEntry<int(Outline const*)>(PICTOR, "dbgDrawOutlineInternal");
  return draw(entry, outline);
}

int dbgDrawPoint(double const* pnt) {
  static auto* const entry = findEntry<int(double const*)>(PICTOR, "dbgDrawPointInternal");
  return draw(entry, pnt);
}

// Surfaces

static Err findDrawnRange(Surface const& surface, Envelope const* wanted, Envelope* range) {
  if (wanted && wanted->isSet()) {
    *range = *wanted;
    return ERR_SUCCESS;
  }
  if (!surface.getEnvelope(range)) return ERR_SUCCESS;
  double corners[2][2];
  if (surface.getWorkingCorners(corners)) return ERR_FAILURE;
  range->set(corners);
  return ERR_SUCCESS;
}

// Between the borders, which the face has already.
static void drawInnerIsolines(Surface const& surface, Envelope const& range, int fixedIndex, int count) {
  int const varyingIndex = 1 - fixedIndex;
  UV const low = range[0], high = range[1];
  for (int k = 1; k <= count - 2; ++k) {
    double const value = low[fixedIndex] + k * (high[fixedIndex] - low[fixedIndex]) / (count - 1);
    Owner<GCurve> curve;
    if (surface.createIsoparametricCurve(varyingIndex, low[varyingIndex], high[varyingIndex], value, &curve) ||
        !curve) {
      A_WARN(8, "debugDrawSurface cannot create an isoparametric curve.");
    } else {
      dbgDrawCurve(curve.get());
    }
  }
}

Err debugDrawSurface(Surface const* surface, Envelope const* envelope, int uCount, int vCount) {
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for debugDrawSurface.");
  Envelope range;
  if (findDrawnRange(*surface, envelope, &range)) return ERR_FAILURE;
  Owner<Surface> copy = surface->copy(/*copyEnvelope=*/false);
  if (!copy) return ERR_FAILURE;
  Geometry geom{TessEpsCntrl()};
  Face const* const face = makeFaceForEnvelope(copy, &geom, &range);
  if (!face) return ERR_FAILURE;
  dbgDrawGNode(face);
  drawInnerIsolines(*surface, range, /*fixedIndex=*/0, uCount);
  drawInnerIsolines(*surface, range, /*fixedIndex=*/1, vCount);
  return ERR_SUCCESS;
}
