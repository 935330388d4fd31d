#include "topology/geometry/Geometry.h"

#include <unordered_set>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "surfaces/SharedSurface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/CutWrongLinks.h"

static char const A_SOURCE[] = "Geometry";

A_CLASS(Geometry,
        ADDTable{8,
                 3,
                 {A_FIELD(Geometry, m_flags), A_FIELD(Geometry, m_geometryTag), A_FIELD(Geometry, m_tessEpsCntrl),
                  A_FIELD(Geometry, m_pEdges), A_FIELD(Geometry, m_sharedSurfInfo)},
                 {{INT_MAX, cutWrongLinks}, {1, clearDanglingEdgeLinks}}})

static constexpr uint32_t getMask(GeometryFlagBits bit) { return uint32_t{1} << bit; }

Geometry::Geometry(TessEpsCntrl const& tolerances)
    : m_flags(getMask(SurfaceSharingAllowed) | getMask(DestructorCalled)), m_tessEpsCntrl(tolerances) {
  setBitFlag(NewIntersectors, tolerances.getVersion() > 0);
}

static TessEpsCntrl makeOldestTolerances() {
  int const version = 0;
  return TessEpsCntrl(0, &version);
}

Geometry::Geometry() : m_tessEpsCntrl(makeOldestTolerances()) {}

Geometry::Geometry(Geometry const& other)
    : GBRep(other), m_flags(other.m_flags), m_geometryTag(other.m_geometryTag), m_tessEpsCntrl(other.m_tessEpsCntrl) {}

// The faces go while this is still a geometry: their shared surfaces report to it.
Geometry::~Geometry() {
  setBitFlag(DestructorCalled, true);
  m_pEdges.clear();
  m_faces.clear();
  m_sharedSurfInfo.clear();
}

bool Geometry::isBitFlagSet(GeometryFlagBits bit) const {
  A_REQUIRE(bit >= 0 && bit < 32, false);
  return (m_flags & getMask(bit)) != 0;
}

void Geometry::setBitFlag(GeometryFlagBits bit, bool on) {
  A_REQUIRE(bit >= 0 && bit < 32);
  m_flags = on ? m_flags | getMask(bit) : m_flags & ~getMask(bit);
}

void Geometry::toggleBitFlag(GeometryFlagBits bit) { setBitFlag(bit, !isBitFlagSet(bit)); }

GNode* Geometry::getEdgeForIdx_DO_NOT_USE(int i) const { return m_pEdges[i]; }

// Only the links of a side without a face may be wrong. One that leads into the list shows that the edge still stands in a
// ring: then the others stay as they are.
static void clearDanglingLinks(Edge& edge, std::unordered_set<GEdgeBase const*> const& known) {
  for (int side : {0, 1})
    for (GEdgeBase** link : {&edge.m_next[side], &edge.m_prev[side]}) {
      if (edge.m_face[side] || !*link) continue;
      if (known.count(*link)) return;
      *link = nullptr;
    }
}

// Inactive edges once kept links to neighbours that were deleted.
void Geometry::clearDanglingEdgeLinks(void* geometry) {
  Arr<Edge*> edges;
  static_cast<Geometry*>(geometry)->getEdges(edges, /*activeOnly=*/false);
  std::unordered_set<GEdgeBase const*> const known(edges.begin(), edges.end());
  for (int i = edges.size() - 1; i >= 0; --i)
    if (!edges[i]->isActive()) clearDanglingLinks(*edges[i], known);
}

GeometryOwner::GeometryOwner(Geometry* geometry, GeomGenerator* generator) : m_pGeometry(geometry) {
  if (geometry && generator) geometry->setCurGeomGenerator(generator);
  if (geometry && !generator) generator = geometry->getCurGeomGenerator();
  if (generator) m_pGeomTable = generator->getGeomTableForWrite();
}

GeometryOwner::~GeometryOwner() {
  if (m_pGeomTable && m_pGeometry) m_pGeometry->clearGeomTableOfMembers(m_pGeomTable);
  delete m_pGeometry;
}

GeneratorSwitcher::~GeneratorSwitcher() {
  if (m_pGeometry) m_pGeometry->setCurGeomGenerator(m_pSavedGenerator);
}

void GeneratorSwitcher::setAndSwitch(Geometry* geometry, GeomGenerator* generator) {
  if (!geometry) return;
  m_pGeometry = geometry;
  m_pSavedGenerator = geometry->getCurGeomGenerator();
  geometry->setCurGeomGenerator(generator);
}
