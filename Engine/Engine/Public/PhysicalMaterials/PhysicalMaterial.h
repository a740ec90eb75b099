/*
 * Sorts surfaces into a fixed set of numbered kinds, one of which each material object carries for
 * gameplay and effects to read.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "PhysicalMaterial.generated.h"

/** The kinds of surface. The physics settings give them their names. */
UENUM(BlueprintType)
enum EPhysicalSurface : int
{
	SurfaceType_Default,
	SurfaceType1,
	SurfaceType2,
	SurfaceType3,
	SurfaceType4,
	SurfaceType5,
	SurfaceType6,
	SurfaceType7,
	SurfaceType8,
	SurfaceType9,
	SurfaceType10,
	SurfaceType11,
	SurfaceType12,
	SurfaceType13,
	SurfaceType14,
	SurfaceType15,
	SurfaceType16,
	SurfaceType17,
	SurfaceType18,
	SurfaceType19,
	SurfaceType20,
	SurfaceType21,
	SurfaceType22,
	SurfaceType23,
	SurfaceType24,
	SurfaceType25,
	SurfaceType26,
	SurfaceType27,
	SurfaceType28,
	SurfaceType29,
	SurfaceType30,
	/* Not a kind but their count: the default is 0 and the numbered ones run to 30, so this is 31
	   and must stay last. */
	SurfaceType_Max,
};

/** What a surface is made of. */
UCLASS(BlueprintType, Blueprintable, CollapseCategories, HideCategories=Object)
class ENGINE_API UPhysicalMaterial : public UObject
{
	GENERATED_BODY()

public:
	/* Stored as one byte although the enum is based on int, so its values must stay below 256. */
	UPROPERTY(EditAnywhere, BlueprintReadOnly, Category=PhysicalProperties)
	TEnumAsByte<EPhysicalSurface> SurfaceType = SurfaceType_Default;
};
