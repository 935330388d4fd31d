/*
 * Implements the part of a face that needs no surface: ownership of loops and regions, cached
 * facets, filling, and the entry points for line intersection. Facets and filling are made on
 * demand; the facets come from the derived face's facet() and are kept until they are freed or
 * rebuilt. Work on edges goes through the loop chain and LoopEdges, so it reaches those edges that
 * are linked into a ring at that moment.
 */
#include "pictor/nodes/brep/GFace.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/GDrawProvider.h"
#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/GLod.h"
#include "pictor/nodes/GVisitor.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "pictor/nodes/brep/LoopEdges.h"

A_CLASS(GFace, ADDTable{8,
                        0,
                        {A_FIELD_OWNED(GFace, m_pFirstLoop), A_FIELD(GFace, m_regions), A_FIELD(GFace, m_cutType),
                         A_FIELD(GFace, m_faceFlags), A_FIELD(GFace, m_renderStyleId), A_FIELD(GFace, m_attributes),
                         A_FIELD(GFace, m_edgesVisibleType), A_FIELD(GFace, m_filling)}})

GFace::GFace() = default;

GFace::GFace(GFace const& o)
    : GNode(o),
      m_cutType(o.m_cutType),
      m_faceFlags(o.m_faceFlags),
      m_renderStyleId(o.m_renderStyleId),
      m_attributes(o.m_attributes),
      m_edgesVisibleType(o.m_edgesVisibleType) {
  // The copy gets a filling of its own, constructed for this face, and then takes over the
  // contents. Sharing the pointer would give one filling two owners.
  if (o.m_filling) getFillingForWrite()->assign(*o.m_filling);
}

// The first loop deletes those behind it. Edges are not freed here and may still point to this
// face.
GFace::~GFace() { delete m_pFirstLoop; }

GNodeType GFace::getGNodeType() const { return GNT_FACE; }

void GFace::traverseSubnodes(GVisitor const& visitor) const {
  // An edge between two faces stands in a ring of each. The preferred face, side 0 if it is set,
  // passes it on and the other skips it.
  for (GEdgeLoop const* loop = m_pFirstLoop; loop; loop = loop->m_pNextLoop)
    for (GEdge const* edge : LoopEdges(*loop))
      if (edge->isPreferredFace(this)) visitor.traverse(*edge);
  for (GFaceRegionIter iter(this); !iter.isDone(); iter.increment())
    if (iter.current()) visitor.traverse(*iter.current());
}

int GFace::numLoops() const {
  int count = 0;
  for (GEdgeLoop const* loop = m_pFirstLoop; loop; loop = loop->m_pNextLoop) ++count;
  return count;
}

void GFace::setEdgesVisibleType(VisibleType v) {
  m_edgesVisibleType = v;
  // Edges are shared, so this also changes how they show for the neighbouring face, whose own
  // m_edgesVisibleType stays as it was. Of two neighbours, the last one set decides.
  for (GEdgeLoop const* loop = m_pFirstLoop; loop; loop = loop->m_pNextLoop)
    for (GEdge* edge : LoopEdges(*loop)) edge->setVisibleType(v);
}

// Regions

bool GFace::acquireOneFaceRegion(GFace* region) {
  // On false the caller still has the region to look after. A duplicate must not get in, since the
  // array owns its entries and would own that one twice.
  if (!region || region == this) return false;
  for (int i = 0; i < m_regions.size(); ++i)
    if (m_regions[i] == region) return false;
  m_regions.append(region);
  return true;
}

void GFace::relinquishFaceRegions(OwnerArr<GFace>* out) { out->appendAll(std::move(m_regions)); }

// Cached facets

void GFace::internalAllocViewSpecificData() const { updateCachedFacets(); }
void GFace::internalFreeViewSpecificData() const { m_facets.reset(); }
void* GFace::getViewSpecificData() const { return m_facets.get(); }

bool GFace::updateCachedFacets(GLod const* lod) const {
  // With a level the facets are rebuilt even if some exist, because the tolerance they were made
  // with is not recorded.
  if (m_facets && !lod) return true;
  FacetCntrl cntrl;
  // Half a unit at level 0, halved with each further level: level 3 gives 0.0625.
  if (lod) cntrl.m_tolerance = calculatePushPointEps(*lod);
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  bool usedSeidel = false;
  // A failure also drops the earlier facets, so the cache is then empty and the next call tries
  // again.
  if (!facet(cntrl, facets, &usedSeidel, nullptr)) facets.reset();
  m_facets = std::move(facets);
  return bool(m_facets);
}

// Filling

GFilling* GFace::getFillingForWrite() {
  if (!m_filling) m_filling.reset(new GFilling(this));
  return m_filling.get();
}

void GFace::clearHatching() { m_filling.reset(); }

RefPtr<GFillingHolder> GFace::getFillingHolder(DBView const*, ElementId id, GDrawProvider* provider) const {
  constexpr int OWN = -1, NONE = -2;
  if (id == NONE) return {};
  // The provider goes first for an id other than the two special ones. If it makes nothing, the
  // face's own filling serves as the fallback.
  if (id != OWN && provider)
    if (RefPtr<GFillingHolder> made = provider->makeFilling(this, id)) return made;
  return m_filling ? new GFillingHolder(m_filling.get()) : nullptr;
}

// Silhouettes

double GFace::calculatePushPointEps(GLod const& lod) { return std::ldexp(0.5, -lod.getLevel()); }
double GFace::calculateMaxPushDist(double const*) { return 1.0 / 24; }

void GFace::pushPointTowardViewSrc(double const* dir, double eps, double maxDist, double const* pnt, double const*,
                                   double* out) {
  // The step is a multiple of dir, so its length in space is min(eps, maxDist) only for a unit
  // vector. With eps 0.0625 and maxDist 1/24, the factor is 1/24.
  vecLinCom(1, pnt, std::min(eps, maxDist), dir, out);
}

// Lines

bool intersectFaceWithLine(GFace const* face, GLine const* line, Arr<double[2]>* uvs, double tol, bool checkContainment,
                           Arr<GEdge*>* bndEdges, Arr<double>* bndParams, Arr<double>* lineParams, bool* nonUnique) {
  // Cleared ahead of the null check, so that a missing face or line leaves empty lists and not the
  // hits of an earlier call.
  if (uvs) uvs->clear();
  if (bndEdges) bndEdges->clear();
  if (bndParams) bndParams->clear();
  if (lineParams) lineParams->clear();
  if (nonUnique) *nonUnique = false;
  return face && line &&
         face->lineIntersectsFace(line, uvs, tol, checkContainment, bndEdges, bndParams, lineParams, nonUnique);
}

bool intersectFaceWithLine(GFace const* face, GLine const* line, Arr<double[2]>* uvs, TessEpsCntrl const& eps,
                           bool checkContainment, Arr<GEdge*>* bndEdges, Arr<double>* bndParams,
                           Arr<double>* lineParams, bool* nonUnique) {
  return intersectFaceWithLine(face, line, uvs, eps.getVertexEps(), checkContainment, bndEdges, bndParams, lineParams,
                               nonUnique);
}
