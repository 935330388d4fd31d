// Which profiles of a blend are open.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class BlendSection;
class CurveLoop;

// A view of profiles that must outlive it. The indices are checked, and no more: the answers are about all profiles.
class ProfileLoopOpenInfo {
 public:
  ProfileLoopOpenInfo(OwnerArr<BlendSection> const* sections, int first, int last);
  ProfileLoopOpenInfo(Arr<CurveLoop const*> const* loops, int first, int last);

  int size() const;
  bool isProfileOpen(int i) const;
  // Valid: all profiles are open, or all closed, or there are two. latitudinallyOpen: the side faces form no ring.
  Err checkOpenClosedConfigForProfiles(bool* valid, bool* latitudinallyOpen) const;

 private:
  Arr<CurveLoop const*> const* m_pLoops = nullptr;
  OwnerArr<BlendSection> const* m_pSections = nullptr;
  [[maybe_unused]] int m_first, m_last;
};

// Whether a blend can run through the profiles and, if wanted, be closed at its ends. ERR_BAD_ARGUMENTS: it can't.
Err checkOpenProfiles(ProfileLoopOpenInfo const& profiles, bool createEndFaces);
