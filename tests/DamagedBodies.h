// What a host may do with a body that it has loaded, before anybody has validated it.
#pragma once

#include "DamagedArchive.h"
#include "booleans/solid/BooleanSolids.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GTreeDrawer.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GRep.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

inline void drawRep(GRep const& rep) {
  GView const view;
  Arr<GContextViewportInfo> viewports(1);
  viewports[0].view = &view;
  Arr<GDrawnElement> elements(1);
  elements[0].rep = &rep;
  GRecordingContext page;
  GTreeDrawer().draw(page, viewports, {0, 0, 100, 100}, elements);
}

// Measures, cuts, stores, facets, draws and unites. Only that all of it ends and does no harm counts.
inline void useBody(Geometry const& body) {
  double volume;
  (void)body.computeVolume(&volume, /*allowOpen=*/true);
  Plane const level(XYZ(0, 0, 1), XYZ(0, 0, 0.5));
  Owner<Geometry> const half(body.cutWithPlane(level, CutWithPlaneOptions().setNoGeomGenerator(true)));
  std::vector<uint8_t> bytes;
  (void)storeObject(&body, Geometry::s_GetARunTimeClass(), &bytes);

  auto* const copy = static_cast<Geometry*>(copyObject(static_cast<AObject const*>(&body)));
  GRep rep;
  rep.attachSubNode(copy);
  drawRep(rep);
  Owner<Geometry> const box = makeBoxBetween({0.5, 0.5, 0.5}, {2, 2, 2});
  (void)booleanSolidsCopySecondOperand(copy, box.get(), BtUnion, BooleanOptionsCopy(), /*bGeom0Inverted=*/false,
                                       /*bGeom1Inverted=*/false);
}
