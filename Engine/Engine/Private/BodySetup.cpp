/*
 * Builds the collision geometry of a body setup from its list of simple shapes, and answers a
 * static mesh's requests for collision, render data, sockets and user data. GetCollisionGeometry
 * passes the request to the body setup if there is one, and GetGeometry then calls MakeGeometry; a
 * mesh without a body setup gets a box made from its local bounds. Geometry, BoxGeometry and
 * RenderData are filled on first request inside const methods and then reused. Shapes or vertices
 * changed later therefore have no effect on a result that is already held.
 */
#include "PhysicsEngine/BodySetup.h"

#include "CollisionGeometry.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/AssetUserData.h"
#include "Engine/StaticMesh.h"
#include "Engine/StaticMeshSocket.h"
#include "StaticMeshResources.h"

TSharedPtr<const FCollisionGeometry> FKAggregateGeom::MakeGeometry(const FString& OwnerName) const
{
	TArray<FCollisionElement> Elements;
	for (const FKSphereElem& Sphere : SphereElems)
	{
		Elements.Add(FCollisionElement::Sphere(Sphere.Radius, Sphere.Center));
	}
	for (const FKBoxElem& Box : BoxElems)
	{
		// X, Y and Z are full edge lengths, while the element takes half extents: a box of 200 x
		// 100 x 50 is passed as (100, 50, 25).
		Elements.Add(FCollisionElement::Box(FVector(Box.X, Box.Y, Box.Z) * 0.5, Box.Center, Box.Rotation.Quaternion()));
	}
	for (const FKSphylElem& Capsule : SphylElems)
	{
		// Length covers the straight part without the round ends, so the half height adds one
		// radius: a length of 100 and a radius of 30 give 50 + 30 = 80.
		Elements.Add(FCollisionElement::Capsule(Capsule.Radius, Capsule.Length * 0.5 + Capsule.Radius, Capsule.Center, Capsule.Rotation.Quaternion()));
	}
	for (const FKConvexElem& Convex : ConvexElems)
	{
		// Points that enclose no volume give a null hull. That element is logged and left out, and
		// the other shapes are still used.
		if (TSharedPtr<const FConvexHull> Hull = FConvexHull::Make(Convex.VertexData))
		{
			Elements.Add(FCollisionElement::Convex(MoveTemp(Hull)));
		}
		else
		{
			UE_LOG(LogTemp, Warning, TEXT("%s: the convex element with %d points has no volume"), *OwnerName, Convex.VertexData.Num());
		}
	}
	for (const FKHeightFieldElem& Ground : HeightFieldElems)
	{
		// The points of a height field are one unit apart. So the heights are divided by the cell size, and the element's size scales both back.
		const float CellSize = FMath::Max(Ground.CellSize, 1.f);
		// A copy, because the element is const and its heights must keep their own units for later
		// use.
		TArray<float> Heights = Ground.Heights;
		for (float& Height : Heights)
		{
			Height /= CellSize;
		}
		// Worked out before the call below, because Heights is moved from there and the order in
		// which arguments are evaluated is not fixed. Twelve heights with a NumX of 4 give 3; a
		// NumX of 0 gives 0 instead of a division by zero.
		const int32 NumY = Ground.NumX > 0 ? Heights.Num() / Ground.NumX : 0;
		if (TSharedPtr<const FHeightField> Field = FHeightField::Make(Ground.NumX, NumY, MoveTemp(Heights)))
		{
			Elements.Add(FCollisionElement::Ground(MoveTemp(Field), Ground.Origin, CellSize));
		}
		else
		{
			// Reads the element's own array, since the local copy has been handed over by now.
			UE_LOG(LogTemp, Warning, TEXT("%s: %d heights cannot be divided into rows of %d"), *OwnerName, Ground.Heights.Num(), Ground.NumX);
		}
	}
	for (const FKPlaneElem& Plane : PlaneElems)
	{
		Elements.Add(FCollisionElement::Plane(Plane.Center, Plane.Rotation.Quaternion()));
	}
	return FCollisionGeometry::Make(MoveTemp(Elements));
}

TSharedPtr<const FCollisionGeometry> UBodySetup::GetGeometry() const
{
	// A null result is not remembered: if MakeGeometry returns null, the next call builds again
	// and repeats its warnings.
	if (!Geometry)
	{
		Geometry = AggGeom.MakeGeometry(GetPathName());
	}
	return Geometry;
}

UStaticMeshSocket* UStaticMesh::FindSocket(FName InSocketName) const
{
	// The name None is turned away before the search, so a socket without a name cannot match it.
	// Empty entries are skipped, and of several sockets with the same name the first is returned.
	const TObjectPtr<UStaticMeshSocket>* Socket = InSocketName.IsNone()
		? nullptr
		: Sockets.FindByPredicate([&](const TObjectPtr<UStaticMeshSocket>& Each) { return Each && Each->SocketName == InSocketName; });
	return Socket ? Socket->Get() : nullptr;
}

TSharedPtr<const FCollisionGeometry> UStaticMesh::GetCollisionGeometry() const
{
	if (BodySetup)
	{
		// The body setup's answer is final, even if it is null; the box below does not stand in
		// for it.
		return BodySetup->GetGeometry();
	}
	// IsNearlyZero needs all three extents to be tiny, so a flat box such as (50, 50, 0) still
	// gets geometry. A mesh with empty bounds returns null.
	if (!BoxGeometry && !LocalBox.GetExtent().IsNearlyZero())
	{
		BoxGeometry = FCollisionGeometry::Make(TArray<FCollisionElement>{ FCollisionElement::Box(LocalBox.GetExtent(), LocalBox.GetCenter()) });
	}
	return BoxGeometry;
}

const FStaticMeshRenderData* UStaticMesh::GetRenderData() const
{
	// Each index must refer to an existing vertex before buffers are built from them. A mesh
	// without vertices, or with one bad index, builds nothing and returns null unless data is
	// already held.
	const bool bIsWhole = !Vertices.IsEmpty() && !Indices.ContainsByPredicate([&](int32 Index) { return !Vertices.IsValidIndex(Index); });
	if (!RenderData && bIsWhole)
	{
		const TArray<FVector3f> Positions(Vertices);
		const TSharedPtr<FStaticMeshRenderData> NewData = MakeShared<FStaticMeshRenderData>();
		NewData->LODResources.Add({ { FPositionVertexBuffer(Positions) }, FRawStaticIndexBuffer(TArray<uint32>(Indices)) });
		RenderData = NewData;
	}
	return RenderData.Get();
}

UAssetUserData* UStaticMesh::GetAssetUserDataOfClass(TSubclassOf<UAssetUserData> InUserDataClass) const
{
	for (const TObjectPtr<UAssetUserData>& Data : AssetUserData)
	{
		// IsA also accepts subclasses, so the first entry of the class or of one derived from it
		// is returned.
		if (Data && Data->IsA(InUserDataClass))
		{
			return Data;
		}
	}
	return nullptr;
}

bool UStaticMeshSocket::GetSocketTransform(FTransform& OutTransform, const UStaticMeshComponent* MeshComp) const
{
	// The left transform applies first: the socket's place relative to the mesh, then the
	// component's place in the world. MeshComp must not be null.
	OutTransform = GetLocalTransform() * MeshComp->GetComponentTransform();
	return true;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(AggregateGeom)
#include UE_INLINE_GENERATED_CPP_BY_NAME(BodySetup)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AssetUserData)
#include UE_INLINE_GENERATED_CPP_BY_NAME(StaticMesh)
#include UE_INLINE_GENERATED_CPP_BY_NAME(StaticMeshSocket)
#include UE_INLINE_GENERATED_CPP_BY_NAME(StreamableRenderAsset)
