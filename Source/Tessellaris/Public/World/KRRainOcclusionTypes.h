#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRRainOcclusionTypes.generated.h"

class AKRBuildable;
class UStaticMesh;

/** The shape with which a building keeps off rain. */
UENUM( BlueprintType )
enum class EKRRainOcclusionShape : uint8
{
	ROCS_Box,
	ROCS_Box_Special,
	ROCS_Ramp,
	ROCS_Triangle,
	ROCS_CornerRamp,
	ROCS_CustomMesh,
};

/** The part of an occluder that stays in place when it is scaled. */
UENUM( BlueprintType )
enum class EKRRainOcclusionShapeScaling : uint8
{
	ROCSS_Center,
	ROCSS_Top,
	ROCSS_Bot,
};

/** One measured part of a building, in world space. It refers to no object, so any thread may read it at any time. */
struct FSimpleComponentInfo
{
	/** Half the size of the part's mesh, before scaling. Unset for a part without a mesh. */
	TOptional<FVector> MeshExtent;
	FBox Bounds = FBox( ForceInit );
	FRotator Rotation = FRotator::ZeroRotator;
	FVector Scale = FVector::OneVector;
	/** The Z of the part's up vector: 1 when it is upright, and -1 when it is upside down. */
	float UpZ = 1.f;
	EKRRainOcclusionShapeScaling CustomScaleType = EKRRainOcclusionShapeScaling::ROCSS_Center;
	/** The factor on the occluder's height. */
	float ScaleCustomOffset = 1.f;
};

/** Describes a building to the rain occlusion. Each part becomes one instance of the shape. */
struct TESSELLARIS_API FSimpleBuildingInfo
{
	FSimpleBuildingInfo() = default;
	/** Measures the building's meshes, or takes its authored boxes if its shape is ROCS_Box_Special. */
	explicit FSimpleBuildingInfo( const AKRBuildable* building );

	/** Returns one box that has the building's cached bounds. */
	static FSimpleBuildingInfo DefaultSquareFoundation( const AKRBuildable* building );

	TArray<FSimpleComponentInfo> Components;
	EKRRainOcclusionShape Shape = EKRRainOcclusionShape::ROCS_Box;

private:
	void AddPart( const AKRBuildable& building, const FBox& bounds, const FTransform& transform, const UStaticMesh* mesh = nullptr );
	void AddMeshParts( const AKRBuildable& building );
};
