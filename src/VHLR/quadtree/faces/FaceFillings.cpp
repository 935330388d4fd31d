#include "VHLR/quadtree/faces/FaceFillings.h"

#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "pictor/draw/FillingLines.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/faces/Face.h"

ElementId getFillingElementId(GFace const* face, AuxDataVHLR const& view, GInstanceVHLR const* instance) {
  GDrawProvider const* const provider = view.getDrawProvider();
  if (!provider || !instance) return ElementId();
  bool const isCut = face->m_cutType >= GFace::CT_FrontCut && face->m_cutType <= GFace::CT_SideCut;
  GRepHolder const rep(instance->getInstanceRepresentation());
  return provider->getFillingElementId(view.getDBView(), rep, isCut ? 2 : 1);
}

bool hasVisibleFilling(Face const* face, AuxDataVHLR const& view, GInstanceVHLR const* instance, bool* excluded,
                       bool* solid) {
  if (excluded) *excluded = false;
  if (solid) *solid = false;
  if (!face) return false;
  ElementId const id = getFillingElementId(face, view, instance);
  if (id == NO_FILLING_ELEMENT) {
    if (excluded) *excluded = true;
    return false;
  }
  RefPtr<GFillingHolder> const holder = face->getFillingHolder(view.getDBView(), id, view.getDrawProvider());
  GFilling const* const filling = holder ? holder->getFilling() : nullptr;
  if (!filling || (filling->getFlags() & GFilling::NotDrawn)) return false;
  if (solid && (filling->getFlags() & GFilling::Solid)) *solid = true;
  if (id == -1 && view.isFillingExcluded(face)) {
    if (excluded) *excluded = true;
    return false;
  }
  return face->isPlanar() || face->getSurface()->isKindOf(CylSurf::s_GetARunTimeClass()) || fillPatternsOnAllSurfaces();
}
