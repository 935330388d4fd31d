// History keys, which name what a geometry step makes, and their entries, which give a key its persistent tag.
#pragma once

#include <algorithm>
#include <compare>

#include "basalt/Objects.h"

// The history type, then numbers that the step chooses. -1 is unset.
template <int N>
class HistBase {
 public:
  static constexpr int SIZE = N;

  // A default key is wholly unset, which also serves as a placeholder where only the tag of an
  // entry matters.
  HistBase() { std::fill_n(m_keys, N, -1); }
  explicit HistBase(BoundedArr<int, N> const* keys) : HistBase() { assign(keys); }

  // Missing numbers become -1. Too many are reported, and the key stays as it is.
  void assign(BoundedArr<int, N> const& keys);
  // Null counts as an empty list and sets every number to -1.
  void assign(BoundedArr<int, N> const* keys) { assign(keys ? *keys : BoundedArr<int, N>()); }
  void assign(Arr<int> const& keys);
  void assign(HistBase const& other) { *this = other; }

  // Gives write access without checks. Entries hand out their keys as const only, since a changed
  // key would upset the order of a table.
  int* getKeys() { return m_keys; }
  int const* getKeys() const { return m_keys; }

  // Unset numbers come before those from 0 up: {2, 9, 9} < {3, -1, -1} < {3, 0, 5}. The defaulted
  // operator brings == with it, which isSame uses.
  auto operator<=>(HistBase const& other) const = default;  // as signed numbers, the first one first

 protected:
  int m_keys[N];
};

class FaceHist : public HistBase<3> {
  A_RUNTIME_PLAIN(FaceHist)

  FaceHist() = default;
  explicit FaceHist(BoundedArr<int, 3> const* keys) : HistBase(keys) {}
  // Takes the numbers as they are; -1 may be passed for those that are unset.
  FaceHist(int type, int key1, int key2) {
    m_keys[0] = type;
    m_keys[1] = key1;
    m_keys[2] = key2;
  }
};

class EdgeHist : public HistBase<4> {
  A_RUNTIME_PLAIN(EdgeHist)

  EdgeHist() = default;
  explicit EdgeHist(BoundedArr<int, 4> const* keys) : HistBase(keys) {}
  EdgeHist(int type, int key1, int key2, int key3) {
    m_keys[0] = type;
    m_keys[1] = key1;
    m_keys[2] = key2;
    m_keys[3] = key3;
  }
};

// Of points and polygon meshes too.
class CurveHist : public HistBase<5> {
  A_RUNTIME_PLAIN(CurveHist)

  CurveHist() = default;
  explicit CurveHist(BoundedArr<int, 5> const* keys) : HistBase(keys) {}
  CurveHist(int type, int key1, int key2, int key3, int key4) {
    m_keys[0] = type;
    m_keys[1] = key1;
    m_keys[2] = key2;
    m_keys[3] = key3;
    m_keys[4] = key4;
  }

  bool isSame(CurveHist const& other) const { return *this == other; }
};

class HistEntryBase {
 public:
  HistEntryBase() = default;
  explicit HistEntryBase(int id) { assign(id); }
  // A tag of -5 is reported and stored as -1, so no entry built or assigned this way holds less
  // than -1.
  void assign(int id) { m_id = id >= -1 ? id : refuse(); }
  int getId() const { return m_id; }

 protected:
  int m_id = -1;  // the tag, -1 none

 private:
  static int refuse();  // reports a tag below -1 and answers -1
};

// Entries are ordered by their keys alone.
class FaceHistEntry : public HistEntryBase {
  A_RUNTIME_PLAIN(FaceHistEntry)
  using Hist = FaceHist;

  FaceHistEntry() = default;
  FaceHistEntry(int id, FaceHist const& hist) : HistEntryBase(id), m_faceHist(hist) {}
  using HistEntryBase::assign;
  // Replaces tag and key together, while the inherited assign changes the tag and keeps the key.
  // Without the using declaration this overload would hide that one.
  void assign(int id, FaceHist const& hist) { *this = FaceHistEntry(id, hist); }
  FaceHist const& getFaceHist() const { return m_faceHist; }
  // The same key under a name that all three entry classes share, for code that handles them
  // alike.
  FaceHist const& getHist() const { return m_faceHist; }
  // The tag plays no part, so an entry made of -1 and a key is enough to search for that key, and
  // two entries with one key count as equal.
  bool operator<(FaceHistEntry const& other) const { return m_faceHist < other.m_faceHist; }

 private:
  FaceHist m_faceHist;
};

class EdgeHistEntry : public HistEntryBase {
  A_RUNTIME_PLAIN(EdgeHistEntry)
  using Hist = EdgeHist;

  EdgeHistEntry() = default;
  EdgeHistEntry(int id, EdgeHist const& hist) : HistEntryBase(id), m_edgeHist(hist) {}
  using HistEntryBase::assign;
  void assign(int id, EdgeHist const& hist) { *this = EdgeHistEntry(id, hist); }
  EdgeHist const& getEdgeHist() const { return m_edgeHist; }
  EdgeHist const& getHist() const { return m_edgeHist; }
  // Tables in this order find edges by key; a search by tag needs the comparator at the end.
  bool operator<(EdgeHistEntry const& other) const { return m_edgeHist < other.m_edgeHist; }

 private:
  EdgeHist m_edgeHist;
};

class CurveHistEntry : public HistEntryBase {
  A_RUNTIME_PLAIN(CurveHistEntry)
  using Hist = CurveHist;

  CurveHistEntry() = default;
  CurveHistEntry(int id, CurveHist const& hist) : HistEntryBase(id), m_curveHist(hist) {}
  using HistEntryBase::assign;
  void assign(int id, CurveHist const& hist) { *this = CurveHistEntry(id, hist); }
  CurveHist const& getCurveHist() const { return m_curveHist; }
  CurveHist const& getHist() const { return m_curveHist; }
  bool operator<(CurveHistEntry const& other) const { return m_curveHist < other.m_curveHist; }

 private:
  CurveHist m_curveHist;
};

// By tag instead.
struct EdgeHistEntryReverseComparator {
  // Here the key plays no part: a search needs only the tag, and two entries with the same tag
  // count as equal even if their keys differ.
  bool operator()(EdgeHistEntry const& a, EdgeHistEntry const& b) const { return a.getId() < b.getId(); }
};
