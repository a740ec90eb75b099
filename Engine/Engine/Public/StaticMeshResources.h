#pragma once

#include "CoreMinimal.h"
#include "Engine/StaticMesh.h"

/** The corners of the triangles of a mesh. */
class FPositionVertexBuffer
{
public:
	explicit FPositionVertexBuffer(const TArray<FVector3f>& InPositions)
		: Positions(InPositions)
	{}
	uint32 GetNumVertices() const { return static_cast<uint32>(Positions.Num()); }
	const FVector3f& VertexPosition(uint32 VertexIndex) const { return Positions[static_cast<int32>(VertexIndex)]; }

private:
	TArray<FVector3f> Positions;
};

struct FStaticMeshVertexBuffers
{
	FPositionVertexBuffer PositionVertexBuffer;
};

/** Three indices into the vertex buffer for each triangle. */
class FRawStaticIndexBuffer
{
public:
	explicit FRawStaticIndexBuffer(const TArray<uint32>& InIndices)
		: Indices(InIndices)
	{}
	void GetCopy(TArray<uint32>& OutIndices) const { OutIndices = Indices; }

private:
	TArray<uint32> Indices;
};

/** One level of detail of a mesh. */
struct FStaticMeshLODResources
{
	FStaticMeshVertexBuffers VertexBuffers;
	FRawStaticIndexBuffer IndexBuffer;
};

/** The triangles of a mesh, which the renderer would draw. The stand-in has one level of detail. */
class FStaticMeshRenderData
{
public:
	TArray<FStaticMeshLODResources> LODResources;
};
