// A symbol shown several times, and one that comes from a linked model.
#pragma once

#include "pictor/nodes/GInstance.h"

class AuxDataVHLR;

// The first copy stands at the instance's own place, each further one a step on.
class GArray : public GInstance {
  A_RUNTIME(GArray, GInstance)

  explicit GArray(RefPtr<InstInfoBase> info = {}, int numCopies = 1, Trf const& step = {});
  GNodeType getGNodeType() const override;
  int getNumCopies() const { return m_numCopies; }
  Trf const& getStepTrf() const { return m_stepTrf; }

 private:
  int32_t m_numCopies = 1;
  Trf m_stepTrf;
};

class GTavLink : public GNode {
  A_RUNTIME(GTavLink, GNode)

  explicit GTavLink(RefPtr<InstInfoBase> info = {});
  ~GTavLink() override;
  GNodeType getGNodeType() const override;
  Trf getTrf() const { return m_instInfo ? m_instInfo->m_trf : Trf(); }
  RefPtr<InstInfoBase> const& getInstanceInfo() const { return m_instInfo; }
  virtual AuxDataVHLR* genVHLRGReps(GDrawProvider* provider) const;  // the caller's; null: the link is skipped

 private:
  RefPtr<InstInfoBase> m_instInfo;
};
