#include "VHLR/quadtree/run/EmitVisibleObjects.h"

#include "VHLR/quadtree/run/ApplyHiddenLineResults.h"
#include "VHLR/quadtree/run/ApplyVHLR.h"
#include "VHLR/quadtree/run/InstanceRecords.h"
#include "VHLR/quadtree/run/NodePaths.h"
#include "VHLR/quadtree/run/SymbolOutputs.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GOutliner.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

namespace {

struct InstanceOutput {
  GInstanceVHLR* m_instance;
  OwnerArr<LineVHLR> m_lines;
  OwnerArr<FaceVHLR> m_faces;
};

// What is left, by the instances to which it belongs.
class Outputs {
 public:
  void addInstances(HolderVHLR const& holder) {
    for (int i = holder.m_instances.size() - 1; i >= 0; --i) {
      GInstanceVHLR* const instance = holder.m_instances[i];
      if (!m_byInstance.emplace(instance, m_outputs.size()).second) continue;
      m_outputs.append(new InstanceOutput{instance, {}, {}});
    }
  }
  InstanceOutput* find(GInstanceVHLR* instance) const {
    auto const found = m_byInstance.find(instance);
    return found == m_byInstance.end() ? nullptr : m_outputs[found->second];
  }
  OwnerArr<InstanceOutput> const& getAll() const { return m_outputs; }  // in the order of the holders

 private:
  OwnerArr<InstanceOutput> m_outputs;
  crs::Map<GInstanceVHLR*, int> m_byInstance;
};

void giveLineToInstance(Owner<LineVHLR> line, Outputs const& outputs) {
  if (!line->m_instance) {
    A_WARN(8, "Strange VHLR line was found.");
  } else if (line->hasFlag(LineVHLR::DONE) && !line->hasFlag(LineVHLR::KEPT_HIDDEN)) {
    line->release();
  } else if (InstanceOutput* const output = outputs.find(line->m_instance)) {
    output->m_lines.append(std::move(line));
  } else {
    A_WARN(8, "The GInstance VHLR was not found for the LineVHLR.");
  }
}

void giveFaceToInstance(Owner<FaceVHLR> face, Outputs const& outputs) {
  if (!face->m_instance) {
    A_WARN(8, "Strange face VHLR was found.");
  } else if (InstanceOutput* const output = outputs.find(face->m_instance)) {
    output->m_faces.append(std::move(face));
  } else {
    A_WARN(8, "The GInstance VHLR was not found for the FaceVHLR.");
  }
}

bool isEmpty(InstanceOutput const& output) {
  if (!output.m_lines.empty() || output.m_instance->hasFlag(GInstanceVHLR::HAS_TAGS)) return false;
  for (int i = 0; i < output.m_faces.size(); ++i) {
    FaceVHLR const& face = *output.m_faces[i];
    if (face.isAnnotation() || (face.hasFlag(FaceVHLR::FILLED) && !face.hasFlag(FaceVHLR::DONE))) return false;
  }
  return true;
}

void emitInstance(InstanceOutput& output, ViewRegistryVHLR& registry, NodePathMap const& paths) {
  GInstanceVHLR& instance = *output.m_instance;
  if (instance.m_rep)
    applyHiddenLineResults(registry, instance.m_rep, instance.m_rep, instance, *instance.m_view, output.m_lines,
                           output.m_faces);
  else if (!instance.m_isEmpty || instance.m_numNonEmptyDescendants > 0)
    emitSymbolInstance(instance, registry, output.m_lines, output.m_faces, paths);
  else if (instance.m_parent)
    instance.m_parent->m_outputIndices.append(-1);
}

}

void emitVisibleObjects(ViewRegistryVHLR& registry, Arr<HolderVHLR*> const& holders, OwnerArr<GSymbolVHLR>& symbols,
                        VHLRProgressIndicator* progress) {
  Outputs outputs;
  for (int i = holders.size() - 1; i >= 0; --i) {
    holders[i]->releaseStageData();
    if (!holders[i]->m_rep && !holders[i]->m_instances.empty())
      A_WARN(8, "Strange VHLR holder was found");
    else
      outputs.addInstances(*holders[i]);
  }
  for (int i = holders.size() - 1; i >= 0; --i) {
    HolderVHLR& holder = *holders[i];
    if (!holder.m_rep) continue;
    for (int k = holder.m_lines.size() - 1; k >= 0; --k) giveLineToInstance(std::move(holder.m_lines.slot(k)), outputs);
    for (int k = holder.m_faces.size() - 1; k >= 0; --k) giveFaceToInstance(std::move(holder.m_faces.slot(k)), outputs);
    holder.m_lines.clear();
    holder.m_faces.clear();
  }

  Arr<GInstanceVHLR*> instances;
  NodePathMap paths;
  for (int i = 0; i < outputs.getAll().size(); ++i) {
    InstanceOutput const& output = *outputs.getAll()[i];
    output.m_instance->setFlagAndCountAncestors(isEmpty(output));
    instances.append(output.m_instance);
    collectSymbolNodePaths(*output.m_instance, paths);
  }
  std::stable_sort(instances.begin(), instances.end(), compareRecordsByDepth);

  // The deepest go first: what they turn into belongs to the instances around them.
  if (progress) progress->beginPhase(VHLRProgressIndicator::PHASE_OUTPUT, instances.size());
  for (int i = instances.size() - 1; i >= 0; --i) {
    if (progress && !progress->step()) return;
    emitInstance(*outputs.find(instances[i]), registry, paths);
  }
  NodeFinder finder;
  for (int i = instances.size() - 1; i >= 0; --i) applyResultsToCopy(*instances[i], paths, finder);
  for (int i = instances.size() - 1; i >= 0; --i)
    if (instances[i]->m_rep) instances[i]->stripExcludedNodes(registry);
  for (int i = symbols.size() - 1; i >= 0; --i) symbols[i]->stripExcludedNodesOfCachedOutputs(registry);
}

static void computeBoxes(OwnerArr<GRep> const& reps) {
  for (int i = reps.size() - 1; i >= 0; --i)
    if (reps[i]) (void)GOutliner::computeAndSetBBox(reps[i]);  // an empty one has no box
}

void computeOutputBoxes(ViewRegistryVHLR const& registry) {
  for (int i = 0; i < registry.getViews().size(); ++i) {
    AuxDataVHLR const& view = *registry.getViews()[i];
    if (view.getSymbols()) computeBoxes(*view.getSymbols());
    for (int k = view.getGReps().size() - 1; k >= 0; --k) (void)GOutliner::computeAndSetBBox(view.getGReps()[k]);
  }
}
