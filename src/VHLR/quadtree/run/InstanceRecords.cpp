/*
 * Makes instance records for the representations of a view and for instances nested in them, and
 * turns drawing order on the detail layers into depth. countLayerInstances has to run before any
 * depth is taken, because it sets the spacing of each layer. From then on counters in the run
 * state advance with every record made on a detail layer, so the order of the calls decides what
 * lies in front.
 */
#include "VHLR/quadtree/run/InstanceRecords.h"

#include "VHLR/quadtree/objects/GInstanceCounter.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/RetouchTable.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

namespace {

// Each detail layer fills a band of this depth. The foreground starts at +FIRST_DEPTH, the background at -FIRST_DEPTH.
constexpr double BAND_DEPTH = 1e6;
constexpr double FIRST_DEPTH = 2e6;
// Bare positions are added to this, not scaled ones. They stay below the background's band, which
// starts at -2e6, as long as there are fewer than a million.
constexpr double BELOW_EVERYTHING = -3e6;

// On a detail layer a representation takes one drawing position, and each instance in it another.
int countDrawingPositions(GRep const& rep) { return countInstanceNodes(rep) + 1; }

// On a detail layer.
double takeDepth(SiftLayer layer, GRep const& rep, bool isBelowForeground, int& depthNumber) {
  DetailLayerDepths& depths = getVHLRRunState().getDepths(layer);
  int const position = depths.m_next;
  // Reserves room for the nested instances too: if countInstanceNodes gives 2, m_next goes from 0
  // to 3, and this representation has position 0 and depthNumber 1.
  depths.m_next += countDrawingPositions(rep);
  depthNumber = position + 1;
  if (isBelowForeground) return position + BELOW_EVERYTHING;
  // With four positions on the layer m_scale is 250000, so position 1 lies at 2250000 in the
  // foreground and at -1750000 in the background.
  return position * depths.m_scale + (layer == SiftDetailForeground ? FIRST_DEPTH : -FIRST_DEPTH);
}

bool hasNoLocalSilhouettes(AuxDataVHLR const& view, GRep const& rep) {
  LocalSilhouetteManager const& manager = view.getLocalSilhouetteManager();
  if (manager.m_styleId == -1) return false;
  if (manager.noLocalSilhouettesOnGRep(view.getStyleSettings(), &rep)) return true;
  RetouchTable const* const table = view.getRetouchTable();
  if (!table) return false;
  ElementId const style = table->getGStyleId(RetouchTableKey(rep.getElementId()));
  // Without the first test, an element that has no style would match a table whose current style
  // is -1 as well.
  return style != -1 && style == table->m_currentStyleId;
}

}

void countLayerInstances(AuxDataVHLR const& view) {
  for (SiftLayer layer : {SiftDetailForeground, SiftDetailBackground}) {
    int count = 0;
    for (int i = 0; i < view.getGReps().size(); ++i)
      if (view.getSiftLayers()[i] == layer) count += countDrawingPositions(*view.getGReps()[i]);
    // Avoids a division by zero; the depths of a layer without representations stay as they are.
    if (count == 0) continue;
    DetailLayerDepths& depths = getVHLRRunState().getDepths(layer);
    depths.m_scale = BAND_DEPTH / count;
    // One more than the scale, cut to a whole number, so a step is always wider than the scale:
    // three positions give 333333.3 and a step of 333334.
    depths.m_step = int(depths.m_scale + 1.0);
  }
}

void createInstanceRecords(AuxDataVHLR& view, Trf const& viewTrf, Trf const& underlayTrf,
                           OwnerArr<GInstanceVHLR>& records) {
  countLayerInstances(view);
  ElementEdgeTestFunc const editsEdges = getVHLRRunState().m_elementEdgeTest;
  GDrawProvider const* const provider = view.getDrawProvider();
  // Splitting the list doesn't change depths, which are taken as the records are made, in the
  // order of the view.
  OwnerArr<GInstanceVHLR> others;
  for (int i = 0; i < view.getGReps().size(); ++i) {
    GRep* const rep = view.getGReps()[i];
    SiftLayer const layer = view.getSiftLayers()[i];
    ElementId const id = rep->getElementId();
    Owner<GInstanceVHLR> record =
        createInstanceForGRep(view, layer == SiftUnderlay ? underlayTrf : viewTrf, rep, layer, id);
    if (provider) record->setFlag(GInstanceVHLR::MARKED, provider->isMarkedNode(view.getDBView(), rep));
    record->m_hostEditsEdges = editsEdges && editsEdges(view.getADoc(), id);
    if (hasNoLocalSilhouettes(view, *rep)) record->setFlag(GInstanceVHLR::NO_LOCAL_SILHOUETTES);
    (record->m_hostEditsEdges ? records : others).append(std::move(record));
  }
  records.appendAll(std::move(others));
}

Owner<GInstanceVHLR> createInstanceForGRep(AuxDataVHLR& view, Trf const& viewTrf, GRep* rep, SiftLayer layer,
                                           ElementId elementId) {
  A_REQUIRE(rep, {});
  bool isFlagged = false, isSpecial = false, isBelowForeground = false;
  if (GDrawProvider const* const provider = view.getDrawProvider()) {
    GRepHolder const holder(rep);
    int const kind = provider->classifyRepresentation(view.getDBView(), holder);
    isFlagged = provider->isRepresentationFlagged(view.getDBView(), holder);
    isSpecial = kind == 10;
    // In the foreground, any kind but 0 sends the representation below the background's band.
    // Without a provider all three stay false.
    isBelowForeground = layer == SiftDetailForeground && kind != 0;
  }
  Trf trf = viewTrf;
  // Stays 0 off the detail layers; on them numbers start at 1.
  int depthNumber = 0;
  if (isDetailLayer(layer)) trf.t[2] += takeDepth(layer, *rep, isBelowForeground, depthNumber);

  RetouchTable const* const table = view.getRetouchTable();
  bool const isRetouched = table && table->isElementRetouched(elementId);
  Owner<GInstanceVHLR> record(new GInstanceVHLR(&view, rep, depthNumber, layer, elementId, trf, view.getDir(),
                                                view.getCutPlaneOrigin(), isRetouched, Pick(elementId)));
  record->setFlag(GInstanceVHLR::FLAGGED, isFlagged);
  record->setFlag(GInstanceVHLR::SPECIAL, isSpecial);
  record->setFlag(GInstanceVHLR::BELOW_FOREGROUND, isBelowForeground);
  return record;
}

Owner<GInstanceVHLR> createNestedInstance(AuxDataVHLR& view, GInstance* node, GInstanceVHLR* parent, Trf const& trf,
                                          bool retouched, Pick const& pick) {
  A_REQUIRE(node && parent, {});
  Trf ownTrf = trf;
  // Must come before the record is made, which is given the moved transformation.
  moveInDrawingOrder(ownTrf, *node, parent->m_layer, view.getDir());
  Owner<GInstanceVHLR> record(new GInstanceVHLR(&view, node, parent->m_layer, parent, ownTrf, view.getDir(),
                                                view.getCutPlaneOrigin(), retouched, pick));
  // These come from the parent; the provider isn't asked again for nested instances.
  constexpr uint32_t inherited = GInstanceVHLR::BELOW_FOREGROUND | GInstanceVHLR::FLAGGED |
                                 GInstanceVHLR::WITHIN_REPRESENTATION | GInstanceVHLR::SPECIAL;
  record->setFlag(parent->m_flags & inherited);
  return record;
}

void moveInDrawingOrder(Trf& trf, GInstance const& node, SiftLayer layer, double const viewDir[3]) {
  if (!isDetailLayer(layer)) return;
  VHLRRunState& state = getVHLRRunState();
  int const position = state.m_instanceDepth + 1;
  // The counter is shared by both detail layers, only the step is the layer's own. From 0, with a
  // step of 250001 and two instance nodes counted, this instance moves by 1 and the counter goes
  // to 500003, so the next one moves by 500004.
  state.m_instanceDepth = position + state.getDepths(layer).m_step * countInstanceNodes(node);
  for (int i = 0; i < 3; ++i) trf.t[i] += position * viewDir[i];
}

bool compareRecordsByDepth(GInstanceVHLR const* a, GInstanceVHLR const* b) { return a->m_depth < b->m_depth; }
