// Line styles that a user has put on single lines of a view, or on stretches of them.
#pragma once

#include "pictor/draw/Picks.h"

// A line is cut at rising parameters between 0 and 1. With n cuts there are n + 1 segments, numbered from -1 to n - 1.
class RetouchTableRec {
 public:
  RetouchTableRec() : m_styles(1) {}
  explicit RetouchTableRec(ElementId style) : RetouchTableRec() { m_styles[0] = style; }
  void addBreak(double t, ElementId styleAfter);  // cuts in rising order

  int getNumSegments() const { return m_breaks.size(); }  // the number of the last one, plus 1
  void getSegment(int i, ElementId* style, double* start, double* end) const;
  void whichSegment(double t, int* i) const;  // at a cut: the segment behind it
  ElementId getGStyleId(int i) const { return m_styles[i + 1]; }

 private:
  Arr<double> m_breaks;
  Arr<ElementId> m_styles;
};

class RetouchTableKey {
 public:
  using PickPart = int;
  enum : PickPart { PP_NODE = 0, PP_FACE = 1, PP_EDGE = 2 };  // an edge without a tag

  RetouchTableKey(Pick const& pick, PickPart part) : m_pick(pick), m_part(part) {}
  explicit RetouchTableKey(ElementId id) : m_pick(id), m_part(PP_NODE) {}
  static PickPart getPartFromEdge(GEdge const*) { return PP_EDGE; }
  ElementId getElementId() const { return m_pick.getElementId(); }
  bool operator<(RetouchTableKey const& o) const;

 private:
  Pick m_pick;
  PickPart m_part;
};

class RetouchTable {
 public:
  ElementId m_currentStyleId;

  void setRec(RetouchTableKey const& key, RetouchTableRec const& rec);
  RetouchTableRec const* getRec(RetouchTableKey const& key) const;  // null: none
  ElementId getGStyleId(RetouchTableKey const& key) const;          // of the first segment; -1: none
  bool recDrawnInRetouchPass(RetouchTableRec const*) const { return true; }
  bool isElementRetouched(ElementId id) const;

 private:
  crs::Map<RetouchTableKey, RetouchTableRec> m_recs;
};
