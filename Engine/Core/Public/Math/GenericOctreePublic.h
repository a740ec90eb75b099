#pragma once

#include "CoreTypes.h"

/** The position of an element in an octree. It may change when other elements are removed; OctreeSemantics::SetElementId is then called. */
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
