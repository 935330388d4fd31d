/*
 * Gives lines and faces their place in the view: the constructor copies layer and flags from the
 * instance into the object, and the transforms combine the instance's own transform with a lift
 * along z for detail layers. Objects without an instance stay where they are, with index -1 and no
 * flags.
 */
#include "VHLR/quadtree/objects/ObjectBaseVHLR.h"

#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// The layer gives at most one ON_ bit, and other layers give none. The record's flags are
// translated one by one, as the two classes need not use the same bits.
static uint32_t getFlagsFromRecord(GInstanceVHLR const& record) {
  uint32_t flags = 0;
  switch (record.m_layer) {
    case SiftDetailBackground:
      flags = ObjectBaseVHLR::ON_DETAIL_BACKGROUND;
      break;
    case SiftDetailForeground:
      flags = ObjectBaseVHLR::ON_DETAIL_FOREGROUND;
      break;
    case SiftUnderlay:
      flags = ObjectBaseVHLR::ON_UNDERLAY;
      break;
    case SiftModelDefaultAux:
      flags = ObjectBaseVHLR::ON_MODEL_DEFAULT_AUX;
      break;
    case SiftModelDefault:
      flags = ObjectBaseVHLR::ON_MODEL_DEFAULT;
      break;
    default:
      break;
  }
  if (record.hasFlag(GInstanceVHLR::BELOW_FOREGROUND)) flags |= ObjectBaseVHLR::BELOW_FOREGROUND;
  if (record.hasFlag(GInstanceVHLR::FLAGGED)) flags |= ObjectBaseVHLR::FLAGGED;
  if (record.hasFlag(GInstanceVHLR::WITHIN_REPRESENTATION)) flags |= ObjectBaseVHLR::WITHIN_REPRESENTATION;
  if (record.hasFlag(GInstanceVHLR::SPECIAL)) flags |= ObjectBaseVHLR::SPECIAL;
  return flags;
}

ObjectBaseVHLR::ObjectBaseVHLR(GInstanceVHLR* instance, int index)
    : m_instance(instance), m_index(instance ? index : -1) {
  if (!instance) return;
  // The counter is shared by the whole run, so later objects on detail layers get higher numbers
  // and lie nearer the viewer. Elsewhere the sequence stays 0.
  if (isDetailLayer(instance->m_layer)) m_sequence = ++getVHLRRunState().m_instanceDepth;
  m_flags = getFlagsFromRecord(*instance);
}

ObjectBaseVHLR::~ObjectBaseVHLR() = default;

AuxDataVHLR* ObjectBaseVHLR::getViewRecord() const {
  AuxDataVHLR* const view = m_instance ? m_instance->m_view : getVHLRRunState().m_currentView;
  A_REQUIRE(view, nullptr);
  return view;
}

Trf ObjectBaseVHLR::getViewTrf() const {
  if (!m_instance) return {};
  Trf trf;
  // The lift is along the z of the view, so it is applied after the instance's transform: sequence
  // 3 adds 3 to z.
  applyLayerShift(m_instance->m_layer, m_sequence, trf);
  Trf::concatTrf(trf, m_instance->getTrf(), &trf);
  return trf;
}

Trf ObjectBaseVHLR::getInverseViewTrf() const {
  if (!m_instance) return {};
  Trf trf;
  // Undoes the steps of getViewTrf() in reverse: first the lift, with the negated sequence, then
  // the instance's transform.
  applyLayerShift(m_instance->m_layer, -m_sequence, trf);
  Trf::concatTrf(m_instance->getInverseTrf(), trf, &trf);
  return trf;
}

void ObjectBaseVHLR::transformPointsToView(Arr<double[3]>& pnts) const {
  if (!m_instance) return;
  Trf const trf = getViewTrf();
  for (double(&pnt)[3] : pnts) trf.transformPoint(pnt);
}

void ObjectBaseVHLR::transformPointsToModel(Arr<double[3]>& pnts) const {
  if (!m_instance) return;
  Trf const trf = getInverseViewTrf();
  for (double(&pnt)[3] : pnts) trf.transformPoint(pnt);
}

void applyLayerShift(SiftLayer layer, int sequence, Trf& trf) {
  if (isDetailLayer(layer)) trf.t[2] += sequence;
}
