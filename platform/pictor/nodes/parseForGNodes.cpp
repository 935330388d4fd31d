/*
 * Walks a node tree and appends what the test accepts to the caller's lists. Each entered node
 * gets its own Collector, built from its parent's, so transforms accumulate on the way down and
 * need no undoing on the way back. All collectors share one Request.
 */
#include "pictor/nodes/parseForGNodes.h"

#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GVisitor.h"

namespace {
struct Request {
  Arr<GNode const*>* m_nodes;
  crs::Closure1<GNode const*, int> const& m_test;
  GFilterTestData const* m_view;
  Arr<Trf>* m_trfs;
  Arr<int>* m_depths;
};

class Collector : public GVisitor {
 public:
  Collector(Request const& request, Trf const& trf) : m_request(request), m_trf(trf) {}
  Collector(Collector const& parent, GNode const& node) : GVisitor(parent, node), m_request(parent.m_request) {
    // An instance's transform applies only below it: an instance that is itself taken is listed
    // without its own.
    if (node.isKindOf(GInstance::s_GetARunTimeClass()))
      Trf::concatTrf(parent.m_trf, static_cast<GInstance const&>(node).getTrf(), &m_trf);
    else
      m_trf = parent.m_trf;
  }

  void traverse(GNode const& node) const override {
    // Comes first, so that the test is never asked about a filter that the view fails.
    if (isFilteredOut(node)) return;
    int const answer = m_request.m_test(&node);
    if (answer == 0) take(node);
    if (answer == 1) directTraverse(node);
  }
  void directTraverse(GNode const& node) const override { node.traverseSubnodes(Collector(*this, node)); }

 private:
  bool isFilteredOut(GNode const& node) const {
    return m_request.m_view && node.isKindOf(GFilter::s_GetARunTimeClass()) &&
           !static_cast<GFilter const&>(node).isGoodView(*m_request.m_view);
  }
  void take(GNode const& node) const {
    if (m_request.m_nodes) m_request.m_nodes->append(&node);
    if (m_request.m_trfs) m_request.m_trfs->append(m_trf);
    if (m_request.m_depths) m_request.m_depths->append(int(m_depth + 1));
  }

  Request const& m_request;
  Trf m_trf;
};
}

void parseForGNodes(GNode const* root, Arr<GNode const*>* out, crs::Closure1<GNode const*, int> const& test,
                    GFilterTestData const* view, Arr<Trf>* trfs, Arr<int>* depths, Trf const* rootTrf) {
  // The temporary Request lives until the end of this full expression, and so outlasts the
  // collectors that refer to it.
  if (root) Collector(Request{out, test, view, trfs, depths}, rootTrf ? *rootTrf : Trf()).traverse(*root);
}
