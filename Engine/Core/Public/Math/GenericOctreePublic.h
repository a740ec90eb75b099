#pragma once

#include "CoreTypes.h"

/** Where an element sits in an octree. It changes when neighbours go: the semantics are told. */
class FOctreeElementId2
{
public:
	FOctreeElementId2() = default;
	FOctreeElementId2(uint32 InNodeIndex, int32 InElementIndex)
		: NodeIndex(InNodeIndex)
		, ElementIndex(InElementIndex)
	{}
	bool IsValidId() const { return ElementIndex != INDEX_NONE; }
	bool operator==(const FOctreeElementId2&) const = default;

private:
	template<typename, typename> friend class TOctree2;
	uint32 NodeIndex = 0;
	int32 ElementIndex = INDEX_NONE;
};
