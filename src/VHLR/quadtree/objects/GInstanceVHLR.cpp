/*
 * Keeps the records of representations and of the instances nested in them. A record holds its
 * transform with the inverse, the view direction and cut origin, and links to its parent, from
 * which it takes its depth number and to which it reports whether it shows anything. Work
 * geometries and the output group are temporary and go with clearWorkData. To strip nodes, a
 * record lends its direction and origin to the shared view for a moment.
 */
#include "VHLR/quadtree/objects/GInstanceVHLR.h"

#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/GRepCollectorVHLR.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

GInstanceVHLRInfo::GInstanceVHLRInfo(AuxDataVHLR* view, Trf const& trf, double const* viewDir,
                                     double const* cutPlaneOrigin, bool retouched, Pick const& pick)
    : m_viewDir(viewDir),
      m_cutPlaneOrigin(cutPlaneOrigin),
      m_flags(retouched ? RETOUCHED : 0),
      m_pick(pick),
      m_view(view) {
  setTrf(trf);
  A_REQUIRE(view);
}

GInstanceVHLRInfo::~GInstanceVHLRInfo() = default;

// Sets both transforms together, so that the inverse can't be left over from an earlier one.
void GInstanceVHLRInfo::setTrf(Trf const& trf) {
  m_trf = trf;
  m_inverseTrf = Trf();
  (void)trf.getInverse(&m_inverseTrf);  // what is flattened stays where it is
}

void GInstanceVHLRInfo::setArrayTrf(Trf const& trf) { m_arrayTrf = Owner<Trf>(new Trf(trf)); }

void GInstanceVHLRInfo::clearWorkData() {
  // The map holds plain pointers to geometries, so it is emptied before their owner deletes them.
  m_workGeometryOf.clear();
  m_workGeometries.clear();
  m_outputGroup.reset();
}

GInstanceVHLR::GInstanceVHLR(AuxDataVHLR* view, GInstance* node, SiftLayer layer, GInstanceVHLR* parent, Trf const& trf,
                             double const* viewDir, double const* cutPlaneOrigin, bool retouched, Pick const& pick)
    : GInstanceVHLRInfo(view, trf, viewDir, cutPlaneOrigin, retouched, pick),
      m_layer(layer),
      m_instanceNode(node),
      m_parent(parent) {
  if (parent) {
    // Of the parent's flags only this one is inherited; RETOUCHED comes from the argument.
    setFlag(NO_LOCAL_SILHOUETTES, parent->hasFlag(NO_LOCAL_SILHOUETTES));
    m_depthNumber = parent->m_depthNumber;
  }
  A_REQUIRE(node);
}

GInstanceVHLR::GInstanceVHLR(AuxDataVHLR* view, GRep* rep, int depthNumber, SiftLayer layer, ElementId elementId,
                             Trf const& trf, double const* viewDir, double const* cutPlaneOrigin, bool retouched,
                             Pick const& pick)
    : GInstanceVHLRInfo(view, trf, viewDir, cutPlaneOrigin, retouched, pick),
      m_layer(layer),
      m_rep(rep),
      m_depthNumber(depthNumber),
      m_elementId(elementId) {
  A_REQUIRE(rep);
}

// The base is built anew from the other's values, which derives the inverse transform again and
// leaves the work data empty. m_parent still points to the parent of the other record, and
// m_sharesOutput starts as false.
GInstanceVHLR::GInstanceVHLR(GInstanceVHLR const& o)
    : GInstanceVHLRInfo(o.m_view, o.getTrf(), o.m_viewDir, o.m_cutPlaneOrigin, o.hasFlag(RETOUCHED), o.m_pick),
      m_numNonEmptyDescendants(o.m_numNonEmptyDescendants),
      m_depth(o.m_depth),
      m_layer(o.m_layer),
      m_isEmpty(o.m_isEmpty),
      m_instanceNode(o.m_instanceNode),
      m_rep(o.m_rep),
      m_parent(o.m_parent),
      m_numLines(o.m_numLines),
      m_numFaces(o.m_numFaces),
      m_depthNumber(o.m_depthNumber),
      m_elementId(o.m_elementId),
      m_hostEditsEdges(o.m_hostEditsEdges),
      m_symbol(o.m_symbol) {
  // RETOUCHED isn't in the mask because the base constructor has already set it.
  setFlag(o.m_flags & (ARRAY_COPY | HAS_TAGS));
  if (o.m_arrayTrf) setArrayTrf(*o.m_arrayTrf);
  A_REQUIRE(!o.m_outputInstance);
}

GInstanceVHLR::~GInstanceVHLR() = default;

void GInstanceVHLR::setSymbol(GSymbolVHLR* symbol) {
  A_REQUIRE(!m_symbol);
  m_symbol = symbol;
}

GGroup* GInstanceVHLR::getOutputGroup() const {
  A_REQUIRE(m_outputGroup, nullptr);
  return m_outputGroup.get();
}

GRep* GInstanceVHLR::getInstanceRepresentation() const {
  // Nested records have no m_rep of their own, so the search climbs until it meets a record that
  // has one.
  for (GInstanceVHLR const* record = this; record; record = record->m_parent)
    if (record->m_rep) return record->m_rep;
  return A_FAIL(nullptr, 8, "Bad VHLR tree structure.");
}

// A record two levels below the top gets the depth 2, and if it isn't empty, both ancestors count
// one more. The depth starts afresh at each call but the ancestors' counts don't, so a second call
// for the same record would count it twice.
void GInstanceVHLR::setFlagAndCountAncestors(bool isEmpty) {
  m_isEmpty = isEmpty;
  m_depth = 0;
  for (GInstanceVHLR* ancestor = m_parent; ancestor; ancestor = ancestor->m_parent) {
    ++m_depth;
    if (!isEmpty) ++ancestor->m_numNonEmptyDescendants;
  }
}

void GInstanceVHLR::stripExcludedNodes(ViewRegistryVHLR& registry) {
  A_REQUIRE(m_rep);
  stripExcludedNodesOfGRep(m_rep, registry);
}

// The collector reads the direction and cut origin from the view that all records share. They are
// set to this record's values, in model coordinates, and must be restored afterwards, or later
// work would see those of this record. The representation is a parameter because symbols also pass
// those of their stored outputs.
void GInstanceVHLR::stripExcludedNodesOfGRep(GRep* rep, ViewRegistryVHLR& registry) const {
  XYZ dir, origin;
  m_view->store(dir, origin);
  m_view->setDir(m_viewDir);
  m_view->setCutPlaneOrigin(m_cutPlaneOrigin);
  GRepCollectorVHLR(&registry, rep, /*holders=*/nullptr, /*viewTrf=*/nullptr, /*owner=*/nullptr, /*context=*/nullptr,
                    /*retouched=*/false, Pick(ElementId()), /*lines=*/nullptr, /*faces=*/nullptr, /*nested=*/nullptr,
                    /*ids=*/nullptr, m_view, GRepCollectorVHLR::MODE_STRIP, /*pending=*/nullptr, /*progress=*/nullptr);
  m_view->restore(dir, origin);
}
