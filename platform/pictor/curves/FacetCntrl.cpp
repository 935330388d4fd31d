/*
 * Holds the tester's flag and gives a copied FacetCntrl its own tester, cloned through `copy`,
 * which lets the copy operations stay defaulted.
 */
#include "pictor/curves/FacetCntrl.h"

#include <atomic>

FaceFacetingTriangleTester::~FaceFacetingTriangleTester() = default;

// Relaxed order is enough, as the flag guards no other data.
void FaceFacetingTriangleTester::setNotHonoured(bool notHonoured) const {
  std::atomic_ref(m_notHonoured).store(notHonoured, std::memory_order_relaxed);
}

bool FaceFacetingTriangleTester::isNotHonoured() const {
  return std::atomic_ref(m_notHonoured).load(std::memory_order_relaxed);
}

FacetCntrl::Tester::Tester(Tester const& other) : Owner(other ? other->copy() : nullptr) {}

// Copying before the swap keeps self-assignment sound and the old tester in place if `copy`
// throws.
FacetCntrl::Tester& FacetCntrl::Tester::operator=(Tester const& other) {
  Tester copy(other);
  swap(copy);
  return *this;
}

FacetCntrl::FacetCntrl() = default;
FacetCntrl::FacetCntrl(FacetCntrl const& other) = default;
FacetCntrl& FacetCntrl::operator=(FacetCntrl const& other) = default;
FacetCntrl::~FacetCntrl() = default;

Err FacetCntrl::setTriangleTester(Owner<FaceFacetingTriangleTester>& tester) {
  if (!tester) return ERR_BAD_ARGUMENTS;
  m_oTester.reset(tester.release());
  return ERR_SUCCESS;
}

void FacetCntrl::unsetTriangleTester() { m_oTester.reset(); }
