/*
 * Answers from flags and instances alone, without any geometry, whether one object may hide or
 * split another. After a test of the representation, canObjectAffectLine goes through the layer
 * flags of the line in a fixed order, and the first that is set settles the answer, so the order
 * of the tests is part of the rules. canFaceAffectObject rules out two cases for annotations and
 * then asks the same question with the face in the place of the line.
 */
#include "VHLR/quadtree/run/LayerRules.h"

#include "VHLR/quadtree/objects/GInstanceVHLR.h"

using Object = ObjectBaseVHLR;

static GRep* getRepresentation(Object const& object) {
  return object.m_instance ? object.m_instance->getInstanceRepresentation() : nullptr;
}

static bool areOnSameLayer(Object const& a, Object const& b) {
  if (!a.m_instance || !b.m_instance) return a.m_instance == b.m_instance;
  return a.m_instance->m_layer == b.m_instance->m_layer;
}

static bool isInFrontOfModel(Object const& other) {
  return other.hasFlag(Object::ON_DETAIL_FOREGROUND) && !other.hasFlag(Object::BELOW_FOREGROUND);
}

bool canObjectAffectLine(Object const& line, Object const& other) {
  // Two objects without an instance both give null here, and so pass as being of one
  // representation.
  if (other.hasFlag(Object::WITHIN_REPRESENTATION) && getRepresentation(line) != getRepresentation(other)) return false;
  if (line.hasFlag(Object::BELOW_FOREGROUND)) {
    if (line.hasFlag(Object::SPECIAL)) return !other.hasFlag(Object::FLAGGED);
    return areOnSameLayer(line, other) && !other.hasFlag(Object::BELOW_FOREGROUND);
  }
  if (line.hasFlag(Object::ON_MODEL_DEFAULT)) {
    // A marked line yields to marked ones only, an unmarked one to both kinds.
    if (other.hasFlag(Object::ON_MODEL_DEFAULT)) return !line.hasFlag(Object::MARKED) || other.hasFlag(Object::MARKED);
    return other.hasFlag(Object::ON_MODEL_DEFAULT_AUX) || isInFrontOfModel(other);
  }
  if (line.hasFlag(Object::ON_MODEL_DEFAULT_AUX))
    return other.hasFlag(Object::ON_MODEL_DEFAULT_AUX) || isInFrontOfModel(other);
  if (line.hasFlag(Object::ON_DETAIL_FOREGROUND)) return other.hasFlag(Object::ON_DETAIL_FOREGROUND);
  if (line.hasFlag(Object::ON_DETAIL_BACKGROUND)) {
    if (other.hasFlag(Object::ON_UNDERLAY)) return false;
    return !(other.hasFlag(Object::ON_DETAIL_FOREGROUND) && other.hasFlag(Object::BELOW_FOREGROUND));
  }
  if (line.hasFlag(Object::ON_UNDERLAY))
    return other.hasFlag(Object::ON_UNDERLAY) || other.hasFlag(Object::ON_DETAIL_FOREGROUND);
  // A line with none of these flags is affected by nothing.
  return false;
}

// Annotations of the model stay readable in front of what lies under it.
bool canFaceAffectObject(FaceVHLR const& face, Object const& object) {
  if (face.isAnnotation() && !areOnSameLayer(face, object)) {
    if (face.hasFlag(Object::ON_MODEL_DEFAULT) && object.hasFlag(Object::ON_MODEL_DEFAULT_AUX | Object::ON_UNDERLAY))
      return false;
    if (face.hasFlag(Object::ON_MODEL_DEFAULT_AUX) && object.hasFlag(Object::ON_UNDERLAY)) return false;
  }
  return canObjectAffectLine(face, object);
}
