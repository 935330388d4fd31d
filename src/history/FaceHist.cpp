/*
 * Fills history keys from number lists of varying length, and registers the key and entry classes
 * with their fields. Both assign overloads end in the bounded one, which checks the length.
 */
#include "history/FaceHist.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GeomStepTables";

template <int N>
void HistBase<N>::assign(BoundedArr<int, N> const& keys) {
  if (keys.m_count > N) {
    A_WARN(8, "Bad input to HistBase::assign.");
    return;
  }
  for (int i = 0; i < N; ++i) m_keys[i] = i < keys.size() ? keys[i] : -1;
}

template <int N>
void HistBase<N>::assign(Arr<int> const& keys) {
  BoundedArr<int, N> bounded;
  std::copy_n(keys.begin(), std::min(keys.size(), N), bounded.m_items);
  // The true size is passed on although at most N numbers were copied, so that the other overload
  // sees the excess: five numbers for a key of three are refused.
  bounded.m_count = keys.size();
  assign(bounded);
}

template class HistBase<3>;
template class HistBase<4>;
template class HistBase<5>;

int HistEntryBase::refuse() { A_REQUIRE(false, -1); }

// Reads the pointer as a HistEntryBase, so that base must lie at the start of each entry.
static bool hasSoundTag(void const* entry) { return static_cast<HistEntryBase const*>(entry)->getId() >= -1; }

A_CLASS(FaceHist, ADDTable{4, 1, {A_FIELD(FaceHist, m_keys)}})
A_CLASS(EdgeHist, ADDTable{4, 1, {A_FIELD(EdgeHist, m_keys)}})
A_CLASS(CurveHist, ADDTable{4, 1, {A_FIELD(CurveHist, m_keys)}})
A_CLASS(FaceHistEntry,
        ADDTable{4, 1, {A_FIELD(FaceHistEntry, m_id), A_FIELD(FaceHistEntry, m_faceHist)}, {}, nullptr, hasSoundTag})
A_CLASS(EdgeHistEntry,
        ADDTable{4, 1, {A_FIELD(EdgeHistEntry, m_id), A_FIELD(EdgeHistEntry, m_edgeHist)}, {}, nullptr, hasSoundTag})
A_CLASS(CurveHistEntry,
        ADDTable{4, 1, {A_FIELD(CurveHistEntry, m_id), A_FIELD(CurveHistEntry, m_curveHist)}, {}, nullptr, hasSoundTag})
