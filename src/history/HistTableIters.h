// Walks over the history of a generator, in the order of the keys.
//
//   EdgeHistTableIter             every edge entry
//   EdgeTableIter                 those whose tag leads to an edge
//   ActiveEdgeTableIter           those whose tag leads to an active edge
//   Matching...                   the same for keys that fit a pattern
//
// and so on for faces and curves; curves may be any node and have no active forms. In a pattern -1 stands for any number,
// but with `exact` for itself. Entries may be added under way.
#pragma once

#include <optional>

#include "history/GeomGenerator.h"

// The common part of the walks. The derived types only choose what is wanted and give the results
// their names. After construction and after each step the walk is either done or on an entry that
// fits. It keeps a pointer to the generator, which must outlive it.
template <class Entry, class Node>
class HistTableIterBase {
 public:
  using Hist = typename Entry::Hist;

  bool isDone() const { return m_at.isDone(); }
  // The constructor has already found the first entry, so a loop tests isDone() before it steps.
  // This moves on before it looks for the end; call it only while not done.
  HistTableIterBase& operator++();

  // The current entry; only while not done.
  int getId() const { return m_at->getId(); }
  Hist const& getHist() const { return m_at->getHist(); }
  Entry const& getEntry() const { return *m_at; }

 protected:
  // ENTRIES takes an entry without looking at its tag. NODES passes over tags that lead to no node
  // of the type Node, and ACTIVE_NODES also over nodes that aren't active.
  enum Wanted { ENTRIES, NODES, ACTIVE_NODES };

  // The pattern is copied, so it may be a temporary. Null walks the whole table, and `exact` then
  // has no effect.
  HistTableIterBase(GeomGenerator const& generator, Wanted wanted, Hist const* pattern, bool exact);
  // In a walk over all entries each call looks the tag up anew and may give null. The other walks
  // found the node when they stopped here and give that one.
  Node const* getNode() const { return m_wanted == ENTRIES ? findNode() : m_pNode; }

 private:
  // After DIFFERS a later key may still fit, so the walk goes on.
  enum Match { FITS, DIFFERS, IS_BEYOND };  // beyond: no later key fits either

  Match match() const;
  Node const* findNode() const;
  void skipUnwanted();

  GeomGenerator const* m_pGenerator;
  Wanted m_wanted;
  // Needed beside the pattern, because in an exact one even the number used as wildcard is
  // compared like any other.
  bool m_exact;
  // Without -1 unless exact: the constructor has put the wildcard number in its place.
  std::optional<Hist> m_pattern;
  typename crs::SlowCompactSet<Entry>::iterator m_at;
  // Set by skipUnwanted; stays null in a walk over all entries.
  Node const* m_pNode = nullptr;
};

// Names the results for edges. The constructor is protected, so a walk is made through one of the
// structs below, which settle what is wanted.
class EdgeTableIterBase : public HistTableIterBase<EdgeHistEntry, Edge> {
 public:
  EdgeHist const& getEdgeHist() const { return getHist(); }
  EdgeHistEntry const& getEdgeHistEntry() const { return getEntry(); }
  Edge const* getEdgePtr() const { return getNode(); }  // null when the tag leads to no edge
  Edge const& getEdge() const { return *getNode(); }    // not of a walk over all entries

 protected:
  EdgeTableIterBase(GeomGenerator const& generator, Wanted wanted, EdgeHist const* pattern = nullptr,
                    bool exact = false)
      : HistTableIterBase(generator, wanted, pattern, exact) {}
};

struct EdgeHistTableIter : EdgeTableIterBase {
  explicit EdgeHistTableIter(GeomGenerator const& generator) : EdgeTableIterBase(generator, ENTRIES) {}
};
// Stops only where there is an edge, so getEdge() can be used without a check.
struct EdgeTableIter : EdgeTableIterBase {
  explicit EdgeTableIter(GeomGenerator const& generator) : EdgeTableIterBase(generator, NODES) {}
};
struct ActiveEdgeTableIter : EdgeTableIterBase {
  explicit ActiveEdgeTableIter(GeomGenerator const& generator) : EdgeTableIterBase(generator, ACTIVE_NODES) {}
};
// The pattern BooleanEdge, 12, -1, -1 finds every Boolean edge entry whose second number is 12.
// With `exact` it finds only the one whose last two numbers are -1 themselves. The tag may lead to
// no edge.
struct MatchingEdgeHistTableIter : EdgeTableIterBase {
  MatchingEdgeHistTableIter(GeomGenerator const& generator, EdgeHist const& pattern, bool exact)
      : EdgeTableIterBase(generator, ENTRIES, &pattern, exact) {}
};
struct MatchingEdgeTableIter : EdgeTableIterBase {
  MatchingEdgeTableIter(GeomGenerator const& generator, EdgeHist const& pattern, bool exact)
      : EdgeTableIterBase(generator, NODES, &pattern, exact) {}
};
// Activity is tested when the walk reaches the edge; an edge that changes afterwards stays current
// until the next step.
struct MatchingActiveEdgeTableIter : EdgeTableIterBase {
  MatchingActiveEdgeTableIter(GeomGenerator const& generator, EdgeHist const& pattern, bool exact)
      : EdgeTableIterBase(generator, ACTIVE_NODES, &pattern, exact) {}
};

class FaceTableIterBase : public HistTableIterBase<FaceHistEntry, Face> {
 public:
  FaceHist const& getFaceHist() const { return getHist(); }
  FaceHistEntry const& getFaceHistEntry() const { return getEntry(); }
  Face const* getFacePtr() const { return getNode(); }
  // Dereferences without a check, so it isn't for the walks over all entries, where getFacePtr()
  // can be null.
  Face const& getFace() const { return *getNode(); }

 protected:
  FaceTableIterBase(GeomGenerator const& generator, Wanted wanted, FaceHist const* pattern = nullptr,
                    bool exact = false)
      : HistTableIterBase(generator, wanted, pattern, exact) {}
};

struct FaceHistTableIter : FaceTableIterBase {
  explicit FaceHistTableIter(GeomGenerator const& generator) : FaceTableIterBase(generator, ENTRIES) {}
};
struct FaceTableIter : FaceTableIterBase {
  explicit FaceTableIter(GeomGenerator const& generator) : FaceTableIterBase(generator, NODES) {}
};
struct ActiveFaceTableIter : FaceTableIterBase {
  explicit ActiveFaceTableIter(GeomGenerator const& generator) : FaceTableIterBase(generator, ACTIVE_NODES) {}
};
// Works as for edges, but a face key has three numbers.
struct MatchingFaceHistTableIter : FaceTableIterBase {
  MatchingFaceHistTableIter(GeomGenerator const& generator, FaceHist const& pattern, bool exact)
      : FaceTableIterBase(generator, ENTRIES, &pattern, exact) {}
};
struct MatchingFaceTableIter : FaceTableIterBase {
  MatchingFaceTableIter(GeomGenerator const& generator, FaceHist const& pattern, bool exact)
      : FaceTableIterBase(generator, NODES, &pattern, exact) {}
};
struct MatchingActiveFaceTableIter : FaceTableIterBase {
  MatchingActiveFaceTableIter(GeomGenerator const& generator, FaceHist const& pattern, bool exact)
      : FaceTableIterBase(generator, ACTIVE_NODES, &pattern, exact) {}
};

// The node type is GNode itself, so a node of any kind will do, and the walks over nodes pass over
// only the tags without one.
class CurveTableIterBase : public HistTableIterBase<CurveHistEntry, GNode> {
 public:
  CurveHist const& getCurveHist() const { return getHist(); }
  CurveHistEntry const& getCurveHistEntry() const { return getEntry(); }
  GNode const* getGNodePtr() const { return getNode(); }
  GNode const& getGNode() const { return *getNode(); }

 protected:
  CurveTableIterBase(GeomGenerator const& generator, Wanted wanted, CurveHist const* pattern = nullptr,
                     bool exact = false)
      : HistTableIterBase(generator, wanted, pattern, exact) {}
};

struct CurveHistTableIter : CurveTableIterBase {
  explicit CurveHistTableIter(GeomGenerator const& generator) : CurveTableIterBase(generator, ENTRIES) {}
};
struct CurveTableIter : CurveTableIterBase {
  explicit CurveTableIter(GeomGenerator const& generator) : CurveTableIterBase(generator, NODES) {}
};
struct MatchingCurveHistTableIter : CurveTableIterBase {
  MatchingCurveHistTableIter(GeomGenerator const& generator, CurveHist const& pattern, bool exact)
      : CurveTableIterBase(generator, ENTRIES, &pattern, exact) {}
};
// Never stops at a tag without a node, so getGNode() can be used.
struct MatchingCurveTableIter : CurveTableIterBase {
  MatchingCurveTableIter(GeomGenerator const& generator, CurveHist const& pattern, bool exact)
      : CurveTableIterBase(generator, NODES, &pattern, exact) {}
};
