#pragma once

#include "NavMesh/RecastNavMesh.h"
#include "KRNavMeshBase.generated.h"

/** The base class of the navigation meshes for creatures. Each navigation agent has a class of its own. */
UCLASS( Abstract )
class TESSELLARIS_API AKRNavMeshBase : public ARecastNavMesh
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRCritterNavMesh : public AKRNavMeshBase
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRDefaultNavMesh : public AKRNavMeshBase
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRAlphaNavMesh : public AKRNavMeshBase
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKREliteNavMesh : public AKRNavMeshBase
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRGiraffeNavMesh : public AKRNavMeshBase
{
	GENERATED_BODY()
};

UCLASS()
class TESSELLARIS_API AKRTurtleNavMesh : public AKRNavMeshBase
{
	GENERATED_BODY()
};
