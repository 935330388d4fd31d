#include "topology/faces/Face.h"

#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "surfaces/SharedSurface.h"
#include "surfaces/SurfaceCast.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr int HUGE_NUMBER_OF_LOOPS = 100000;

int makeTag(Face* face, FaceHist const& hist, GeomGenerator* generator) {
  return generator ? generator->updateForFace(face, hist) : -1;
}

int makeTag(Face* face, FaceHist const& hist, Geometry const* geom) {
  A_REQUIRE(geom, -1);
  return makeTag(face, hist, geom->getCurGeomGenerator());
}

bool isSharedSurfaceOf(Surface const* surface, Geometry const* geom) {
  auto const* const shared = surfaceCast<SharedSurface>(surface);
  if (!shared) return A_FAIL(false, 8, "Inconsistency between surfaceType() and downcast().");
  if (!geom || shared->getGeometry() != geom)
    return A_FAIL(false, 8, "Null or incorrect Geometry provided for creating a face with a shared surface.");
  if (!shared->getSharedSurfInfo()) return A_FAIL(false, 8, "Inconsistent input for Face constructor.");
  return true;
}

// A copy of the master with the envelope that the wrapper keeps for its face.
Owner<Surface> copyMasterSurface(Surface const& wrapper) {
  auto const* const shared = surfaceCast<SharedSurface>(&wrapper);
  if (!shared) return A_FAIL(nullptr, 8, "Inconsistency between surfaceType() and downcast(). Please file a P1 SPR.");
  Surface const* const master = shared->getMasterSurface();
  if (!master) return A_FAIL(nullptr, 8, "SharedSurface has no master surface. Please file a P1 SPR.");
  Owner<Surface> copy = master->copy(/*copyEnvelope=*/false);
  if (!copy) return A_FAIL(nullptr, 8, "Face copy constructor could not copy the surface. Please file a P1 SPR.");
  Envelope env;
  if (shared->getEnvelope(&env) == ERR_SUCCESS) copy->updateEnvelopeForEnv(env);
  return copy;
}

}

// Construction

Face::Face() = default;

Face::Face(FaceHist const* hist, Surface* surface, Geometry* geom, bool normalFlipped) : m_pSurf(surface) {
  if (normalFlipped) m_faceFlags |= FF_FLIP_ORIENT;
  if (geom) geom->acquireFace(this);
  if (hist) setTag(makeTag(this, *hist, geom));
  if (!surface) {
    A_WARN(8, "Creating a face without a surface! Please file a P1 SPR.");
  } else if (usesSharedSurface() && !isSharedSurfaceOf(surface, geom)) {
    A_WARN(8, "Error creating a new face with a shared surface. Please file a P1 SPR.");
    m_pSurf.reset();
  }
}

Face::Face(FaceHist const& hist, GeomGenerator* generator, Surface* surface, bool normalFlipped) : m_pSurf(surface) {
  if (normalFlipped) m_faceFlags |= FF_FLIP_ORIENT;
  setTag(makeTag(this, hist, generator));
  if (!surface) {
    A_WARN(8, "Creating a face without a surface! Please file a P1 SPR.");
  } else if (usesSharedSurface()) {
    A_WARN(8, "Geometry is neeeded to create a face with a shared surface. Please file a P1 SPR.");
    m_pSurf.reset();
  }
}

Face::Face(Face const& other) : GFace(other) {
  if (!other.m_pSurf) {
    A_WARN(8, "Null surface in Face copy constructor. Please file a P1 SPR.");
  } else {
    m_pSurf =
        other.usesSharedSurface() ? copyMasterSurface(*other.m_pSurf) : other.m_pSurf->copy(/*copyEnvelope=*/true);
  }
}

Face::Face(Face const& other, Owner<SharedSurface>& sharedSurface) : GFace(other) {
  if (!sharedSurface) {
    A_WARN(8, "Invalid input for Face::Face (for shared surfaces)! Please file a P1 SPR.");
  } else if (!other.m_pSurf) {
    A_WARN(8, "Null surface in Face copy constructor. Please file a P1 SPR.");
  } else if (!other.usesSharedSurface()) {
    A_WARN(8, "The copied face does not use a shared surface. Please file a P1 SPR.");
  } else {
    Envelope env;
    if (other.getEnvelope(&env) == ERR_SUCCESS)
      sharedSurface->updateEnvelopeForEnv(env);
    else
      sharedSurface->unsetEnvelope();
    m_pSurf = std::move(sharedSurface);
  }
}

Face::~Face() {
  notifyWatcherBeforeChange();
  int count = 0;
  for (Owner<GEdgeLoop> loop(std::exchange(m_pFirstLoop, nullptr)); loop;
       loop.reset(std::exchange(loop->m_pNextLoop, nullptr)))
    if (++count == HUGE_NUMBER_OF_LOOPS)
      A_WARN(8, "Face has a huge number of EdgeLoops, or perhaps topology is corrupt. Please file a SPR.");
}

// Surface

bool Face::usesSharedSurface() const {
  if (!m_pSurf) return A_FAIL(false, 5, "Invalid input for Face::usesSharedSurface.");
  return m_pSurf->surfaceType() == SURF_TYPE_SHAREDSURFACE;
}

Surface const* Face::getSurface() const {
  if (!usesSharedSurface()) return m_pSurf.get();
  auto const* const shared = surfaceCast<SharedSurface>(m_pSurf.get());
  if (!shared) return A_FAIL(nullptr, 5, "Inconsistency between usesSharedSurface() and downcast().");
  Surface const* const master = shared->getMasterSurface();
  if (!master) A_WARN(5, "SharedSurface has no master surface.");
  return master;
}

SurfaceType Face::surfaceType() const {
  SurfaceType const ownType = m_pSurf ? m_pSurf->surfaceType() : SURF_TYPE_BASE;
  if (ownType != SURF_TYPE_SHAREDSURFACE) return ownType;
  auto const* const shared = surfaceCast<SharedSurface>(m_pSurf.get());
  if (!shared) return A_FAIL(SURF_TYPE_BASE, 5, "Inconsistency between surfaceType() and downcast().");
  SurfaceType masterType = SURF_TYPE_BASE;
  return shared->getMasterSurfaceType(&masterType) == ERR_SUCCESS ? masterType : SURF_TYPE_BASE;
}

Surface* Face::getSurfaceForWrite() {
  notifyWatcherBeforeChange();
  return m_pSurf.get();
}

void Face::setNormalFlipped(bool flipped) {
  notifyWatcherBeforeChange();
  m_faceFlags = flipped ? m_faceFlags | FF_FLIP_ORIENT : m_faceFlags & ~uint32_t{FF_FLIP_ORIENT};
}
