#include "basalt/Debug.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceTypeName.h"
#include "topology/edges/EdgeDump.h"
#include "topology/faces/CutTypeName.h"
#include "topology/faces/Face.h"

namespace {

void dumpAttributes(ADumpContext& context, Face const& face) {
  auto const choose = [&](uint32_t flag, char const* set, char const* unset) {
    return face.isFlagSet(flag) ? set : unset;
  };
  context.printf("Face = %s: %s, %s, %s, %s, %s, %s, %s, %s, materialId: %d\n", getPtrTextForDump(&face).c_str(),
                 choose(GF_ACTIVE, "active", "NOT active"), getCutTypeName(face.m_cutType),
                 face.isNormalFlipped() ? "normal flipped" : "normal NOT flipped",
                 choose(GF_TWO_SIDED, "two-sided-geometry", "one-sided"),
                 choose(GF_TWO_SIDED_IN_GRAPHICS, "two-sided-graphics", "one-sided-graphics"),
                 choose(GF_TRANSPARENT, "transparent", "NOT transparent"),
                 choose(GF_TRANSPARENT_SURFACE, "Surface Transparent", "NOT Surface Transparent"),
                 getSurfTypeStr(face.surfaceType()), int(face.getRenderStyleId()));
}

void dumpSurface(ADumpContext& context, Face const& face, Surface const* surface) {
  if (surface) {
    XYZ pnt, normal;
    face.evaluate(UV(0, 0), pnt, nullptr, nullptr, normal);
    context.printf("Normal At Origin = (%f, %f, %f):\n", normal.x, normal.y, normal.z);
  }
  if (context.getVerbosity() < 1) return;
  context.printf("Surface = %s:\n", getPtrTextForDump(surface).c_str());
  if (surface) {
    surface->dump(context);
  } else {
    context.printf("No surface!\n");
  }
  context.printf("\n");
}

void dumpEnvelope(ADumpContext& context, Face const& face) {
  Envelope envelope;
  if (face.getEnvelope(&envelope)) return;
  UV const low = envelope[0], high = envelope[1], middle = (low + high) * 0.5;
  context.printf("   Envelope <%f %f> - <%f %f>. Middle point = <%f %f>\n", low.u, low.v, high.u, high.v, middle.u,
                 middle.v);
  XYZ pnt, normal, d1[2];
  face.evaluate(middle, pnt, reinterpret_cast<double(*)[3]>(d1), nullptr, normal);
  context.printf("   pnt=<%f %f %f>, norm=<%f %f %f> der1=<%f %f %f> der2=<%f %f %f>\n", pnt.x, pnt.y, pnt.z, normal.x,
                 normal.y, normal.z, d1[0].x, d1[0].y, d1[0].z, d1[1].x, d1[1].y, d1[1].z);
}

void dumpLoops(ADumpContext& context, Face const& face) {
  int i = 0;
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop) {
    context.printf("Loop #%d:\n", i++);
    loop->dump(context);
  }
}

void dumpRegions(ADumpContext& context, Face const& face) {
  if (face.numFaceRegions() == 0) return context.printf("No face regions.\n");
  context.printf("%d face regions:\n", face.numFaceRegions());
  context.addIndent(2);
  for (int i = 0; i < face.numFaceRegions(); ++i) {
    GFace const* const region = face.m_regions[i];
    context.printf("FaceRegion [%d]: ", i);
    if (region && region->isKindOf(Face::s_GetARunTimeClass())) {
      region->dump(context);
    } else {
      context.printf("*** NULL\n");
    }
  }
  context.addIndent(-2);
}

}

void Face::dump(ADumpContext& context) const {
  bool const isShort = DebugModes::ShortGeometricalDumps.isSet();
  if (arePointersSuppressedInDump()) context.printf("NOTE: ALL POINTERS WILL BE LISTED AS NULL.\n");
  GNode::dump(context);
  context.addIndent(2);
  if (!isShort) dumpAttributes(context, *this);
  if (isActive()) {
    Surface const* const surface = m_pSurf ? getSurface() : nullptr;
    if (!isShort) dumpSurface(context, *this, surface);
    if (!isShort && surface) dumpEnvelope(context, *this);
    dumpLoops(context, *this);
    dumpRegions(context, *this);
  }
  context.addIndent(-2);
}
