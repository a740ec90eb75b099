#pragma once

#include "CoreMinimal.h"

/** The part of a skeletal mesh that is drawn with one material. */
struct FSkelMeshRenderSection
{
	uint16 MaterialIndex = 0;
};

/** One level of detail of a skeletal mesh. */
struct FSkeletalMeshLODRenderData
{
	TArray<FSkelMeshRenderSection> RenderSections;
};

/** What the renderer keeps of a skeletal mesh. A shell: it has one level of detail, with one section for each material. */
struct FSkeletalMeshRenderData
{
	TArray<FSkeletalMeshLODRenderData> LODRenderData;
};
