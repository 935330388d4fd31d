// The options of everything that revolves a profile.
#pragma once

class CreateRevolvedSolidOptions {
 public:
  bool m_adjustProfileForSurfRev = true;  // turn the profile about the axis, its middle onto the frame's x side

  bool getAdjustProfileForSurfRev() const { return m_adjustProfileForSurfRev; }
  CreateRevolvedSolidOptions& setAdjustProfileForSurfRev(bool adjust) {
    m_adjustProfileForSurfRev = adjust;
    return *this;
  }
};
