// What a validation found.
#pragma once

#include <array>

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"
#include "basalt/system/AString.h"

// Each problem carries the numbers and nodes that its message names, in that order.
enum GeomValidationInfoType : int {
  // A fresh or cleared record holds this value, so it also means that nothing was found.
  GVI_VALID = 0,
  GVI_NULL_FACE = 1,
  GVI_GFACE_NOT_A_FACE = 2,
  GVI_REPEATED_FACE = 3,
  GVI_NULL_EDGE = 4,
  GVI_REPEATED_EDGE = 5,
  GVI_UNACCEPTABLE_TESS_TOL = 6,
  GVI_UNACCEPTABLE_VERTEX_TOL = 7,
  GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_FACES = 8,
  GVI_SOLID_OR_VOID_NOT_CLOSED = 9,
  GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_EDGES = 10,
  GVI_SOLID_OR_VOID_HAS_WRONG_ORIENTATION = 11,
  GVI_FACE_HAS_NO_SURFACE = 12,
  GVI_FACE_HAS_UNSET_ENVELOPE = 13,
  GVI_FACE_ENVELOPE_IS_NOT_CURRENT = 14,
  GVI_FACE_HAS_NO_EDGELOOPS = 15,
  GVI_GEDGELOOP_IS_NOT_AN_EDGELOOP = 16,
  GVI_EDGELOOP_APPEARS_TWICE = 17,
  GVI_EDGELOOP_POINTS_TO_WRONG_FACE = 18,
  // Carries the face, then each invalid loop, so its number of pointers varies.
  GVI_FACE_CONTAINS_INVALID_LOOPS = 19,
  GVI_INCORRECT_EDGELOOP_ORIENTATION = 20,
  GVI_FACE_ENVELOPE_IS_TOO_SMALL = 21,
  GVI_ACTIVE_EDGE_HAS_NO_FACES = 22,
  GVI_ACTIVE_EDGE_HAS_AN_INACTIVE_FACE = 23,
  GVI_EDGE_HAS_OVERLAPPING_FACES = 24,
  GVI_FACES_OF_EDGE_ARE_IDENTICAL = 25,
  GVI_EDGE_HAS_FACE_WITH_NO_SURFACE = 26,
  GVI_EDGE_HAS_TOO_FEW_EDGEPNTS = 27,
  GVI_EDGE_IS_DEGENERATE = 28,
  // Carries the edge as pointer, the index of the point as integer, and as reals the distance
  // first, then the tolerance.
  GVI_FACES_DO_NOT_COINCIDE_AT_EDGEPNT = 29,
  GVI_EDGE_TESSELLATION_TOO_COARSE = 30,
  GVI_EDGE_EVALUATION_TOO_COARSE = 31,
  GVI_EDGELOOP_HAS_NO_EDGES = 32,
  GVI_EDGELOOP_HAS_NO_FACE = 33,
  GVI_FACE_OF_EDGELOOP_HAS_NO_SURFACE = 34,
  GVI_SINGLE_EDGE_IN_EDGELOOP = 35,
  GVI_EDGELOOP_HAS_INVALID_PREV_PTR = 36,
  GVI_EDGE_APPEARS_TWICE_IN_EDGELOOP = 37,
  GVI_EDGE_OF_EDGELOOP_POINTS_TO_DIFFERENT_FACE = 38,
  // Three pointers: the edge, the "prev" that it has and the one expected.
  GVI_EDGE_HAS_INVALID_PREV_PTR = 39,
  GVI_EDGE_HAS_NULL_PREV_OR_NEXT_PTR_ON_OTHER_SIDE = 40,
  GVI_EDGES_DO_NOT_MEET_ON_FACE = 41,
  GVI_EDGELOOP_HAS_INCORRECT_PREV_PTR = 42,
  GVI_LAST_EDGE_HAS_INVALID_NEXT_PTR = 43,
  GVI_EDGELOOP_HAS_UNSET_ENVELOPE = 44,
  GVI_EDGELOOP_ENVELOPE_IS_TOO_SMALL = 45,
  GVI_SOLID_OR_VOID_HAS_ACTIVE_TWO_SIDED_FACES = 46,
  GVI_EDGE_IS_CLOSED = 47,
  GVI_EDGE_IS_TOO_SHORT = 48,
  GVI_EDGELOOP_HAS_INVALID_EDGE_CHAINS = 49,
  // Not a problem but their number. A new kind goes in before it with the next free value and
  // raises this one, and PROBLEMS needs a row at the same place.
  GVI_NUM_TYPES = 50
};

// The first problem that a validation met: its kind, with the nodes and numbers that locate it.
class GeomValidationInfo {
 public:
  // Indexed by type; the extra entry is for GVI_NUM_TYPES itself.
  static std::array<char const*, GVI_NUM_TYPES + 1> const GeomValidationInfoTypeNames;

  GeomValidationInfoType getGeomValidationInfoType() const { return m_type; }
  Arr<int> const& getIntVals() const { return m_intVals; }
  Arr<double> const& getDoubleVals() const { return m_doubleVals; }
  // Which nodes these are depends on the type. They are plain addresses that the record doesn't
  // own, so they may be followed only while the nodes live.
  Arr<void const*> const& getPtrVals() const { return m_ptrVals; }

  // ERR_FAILURE: the record hasn't the values that its type needs, and the message is a general one.
  Err getErrorMessage(AString& message) const;

  // For the validators.
  void clear() { *this = GeomValidationInfo(); }
  // Discards whatever the record held, appended values included.
  void set(GeomValidationInfoType type, std::initializer_list<void const*> ptrs = {},
           std::initializer_list<int> ints = {}, std::initializer_list<double> doubles = {});
  // For lists whose length isn't known beforehand. Call it after set(), which would drop what was
  // appended earlier.
  void appendPtrVal(void const* value) { m_ptrVals.append(value); }
  void appendIntVal(int value) { m_intVals.append(value); }
  void appendDoubleVal(double value) { m_doubleVals.append(value); }

 private:
  GeomValidationInfoType m_type = GVI_VALID;
  Arr<int> m_intVals;
  Arr<double> m_doubleVals;
  Arr<void const*> m_ptrVals;
};
