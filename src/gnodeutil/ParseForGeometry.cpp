/*
 * Collects bodies by running the general node search with a test that decides, node by node,
 * whether to take it, enter it or pass it by. The nodes found are then narrowed to Geometry; other
 * kinds are skipped with a warning.
 */
#include "gnodeutil/ParseForGeometry.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/parseForGNodes.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "ParseForGeometry";

namespace {

enum WalkAnswer : int { PassBy = -1, Take = 0, Enter = 1 };

struct GBRepTestFn : crs::Closure1<GNode const*, int> {
  int operator()(GNode const* node) const override { return dynamic_cast<GBRep const*>(node) ? Take : Enter; }
};

// The test for a body comes first, so a body is taken even if it has a tag. Other nodes with a
// tag, and instances, are passed by together with what is below them.
struct GBRepLocalTestFn : crs::Closure1<GNode const*, int> {
  int operator()(GNode const* node) const override {
    if (dynamic_cast<GBRep const*>(node)) return Take;
    return node && (node->getTag() != -1 || dynamic_cast<GInstance const*>(node)) ? PassBy : Enter;
  }
};

// Null, with a warning, for another kind of node.
Geometry const* asGeometry(GNode const* node) {
  auto const* const geom = dynamic_cast<Geometry const*>(node);
  if (!geom) A_WARN(8, "Not a geometry but a brep?");
  return geom;
}

}

void parseForGeometry(GNode const* root, Arr<GBRep const*>* geoms, GFilterTestData const* view, Arr<Trf>* trfs,
                      Arr<int>* depths, Trf const* rootTrf, crs::Closure1<GNode const*, int> const* test) {
  Arr<GNode const*> nodes;
  Arr<Trf> nodeTrfs;
  Arr<int> nodeDepths;
  GBRepTestFn const takeBodies;
  parseForGNodes(root, &nodes, test ? *test : takeBodies, view, &nodeTrfs, &nodeDepths, rootTrf);
  for (int i = 0; i < nodes.size(); ++i) {
    // Only a warning: the cast below decides whether the node is kept.
    if (!dynamic_cast<GBRep const*>(nodes[i])) {
      A_WARN(8, "Unexpectedly the node test function returned 0 for non-GBRep instances");
    }
    Geometry const* const geom = asGeometry(nodes[i]);
    // Skips the node for all three outputs, so that the entries appended to them keep matching one
    // another.
    if (!geom) continue;
    if (geoms) geoms->append(geom);
    if (trfs) trfs->append(nodeTrfs[i]);
    if (depths) depths->append(nodeDepths[i]);
  }
}

void parseForLocalGeometry(GNode const* root, Arr<GBRep const*>* geoms, GFilterTestData const* view) {
  Arr<GNode const*> nodes;
  parseForGNodes(root, &nodes, GBRepLocalTestFn(), view, /*trfs=*/nullptr, /*depths=*/nullptr, /*rootTrf=*/nullptr);
  for (GNode const* node : nodes) {
    Geometry const* const geom = asGeometry(node);
    if (geom && geoms) geoms->append(geom);
  }
}
