/*
 * Copies out of a building what is needed to place its rain occluders, so that later steps can
 * work on plain values without the building. The shape decides where the parts come from: stored
 * boxes for a special box, lightweight instances and mesh components for the others, and no parts
 * at all for a custom mesh.
 */
#include "World/KRRainOcclusionTypes.h"

#include "Buildables/KRBuildable.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "InstanceData.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRainOcclusionTypes )

FSimpleBuildingInfo::FSimpleBuildingInfo( const AKRBuildable* building )
	: Shape( building->mOcclusionShape )
{
	if( Shape == EKRRainOcclusionShape::ROCS_Box_Special )
	{
		const FVector Location = building->GetActorLocation();
		for( const FBox& Box : building->mOcclusionBoxInfo )
		{
			AddPart( *building, FBox( Box.Min + Location, Box.Max + Location ), building->GetActorTransform() );
		}
	}
	else if( Shape != EKRRainOcclusionShape::ROCS_CustomMesh )
	{
		AddMeshParts( *building );
	}
}

FSimpleBuildingInfo FSimpleBuildingInfo::DefaultSquareFoundation( const AKRBuildable* building )
{
	FSimpleBuildingInfo Info;
	Info.Shape = EKRRainOcclusionShape::ROCS_Box_Special;
	Info.AddPart( *building, building->GetCachedBounds(), building->GetActorTransform() );
	return Info;
}

void FSimpleBuildingInfo::AddMeshParts( const AKRBuildable& building )
{
	if( building.mInstanceDataCDO && building.DoesContainLightweightInstances_Native() )
	{
		for( const FInstanceData& Instance : building.mInstanceDataCDO->GetInstanceData() )
		{
			if( Instance.StaticMesh )
			{
				// Unreal applies the left transform first: from the mesh to the actor, then from
				// the actor to the world.
				const FTransform Transform = Instance.RelativeTransform * building.GetActorTransform();
				AddPart( building, Instance.StaticMesh->GetBounds().GetBox().TransformBy( Transform ), Transform, Instance.StaticMesh );
			}
		}
	}
	for( const UStaticMeshComponent* const Component : TInlineComponentArray<UStaticMeshComponent*>( &building ) )
	{
		AddPart( building, Component->Bounds.GetBox(), Component->GetComponentTransform(), Component->GetStaticMesh() );
	}
}

void FSimpleBuildingInfo::AddPart( const AKRBuildable& building, const FBox& bounds, const FTransform& transform, const UStaticMesh* mesh )
{
	FSimpleComponentInfo& Part = Components.AddDefaulted_GetRef();
	if( mesh )
	{
		// Stays unset for parts without a mesh; GenerateLocation then falls back to the bounds.
		Part.MeshExtent = mesh->GetBounds().BoxExtent;
	}
	Part.Bounds = bounds;
	Part.Rotation = transform.Rotator();
	Part.Scale = transform.GetScale3D();
	// The world Z of the part's own up axis: 1 when upright, 0 on its side, -1 upside down.
	Part.UpZ = static_cast<float>( transform.GetRotation().GetUpVector().Z );
	Part.CustomScaleType = building.mCustomScaleType;
	Part.ScaleCustomOffset = building.mScaleCustomOffset;
}
