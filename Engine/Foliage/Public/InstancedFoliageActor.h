#pragma once

#include "GameFramework/Actor.h"
#include "InstancedFoliage.h"
#include "InstancedFoliageActor.generated.h"

class UFoliageType;
class UFoliageType_InstancedStaticMesh;

/**
 * Instances of one kind of foliage that are spread at random over a rectangle around a foliage actor. The same values give the
 * same locations on every machine.
 */
USTRUCT()
struct FFoliagePatch
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Foliage)
	TObjectPtr<UFoliageType_InstancedStaticMesh> Type;

	UPROPERTY(EditAnywhere, Category=Foliage)
	int32 Num = 0;

	UPROPERTY(EditAnywhere, Category=Foliage)
	int32 Seed = 0;

	/** The centre of the rectangle, relative to the actor. */
	UPROPERTY(EditAnywhere, Category=Foliage)
	FVector Center = FVector::ZeroVector;

	/** Half the edges of the rectangle. */
	UPROPERTY(EditAnywhere, Category=Foliage)
	FVector2D Extent = FVector2D(1000, 1000);

	/** The smallest and the largest scale of an instance. */
	UPROPERTY(EditAnywhere, Category=Foliage)
	FVector2D Scale = FVector2D(1, 1);
};

/**
 * Holds the painted foliage of a level, in one instanced mesh component for each kind. A map gives the instances in patches:
 *
 *	[Actor Meadow_Foliage Class=/Script/Foliage.InstancedFoliageActor Location=0,0,0]
 *	+Patches=(Type=/Game/World/Plants.Foliage_Bush,Num=2000,Seed=1,Extent=(X=12000,Y=12000))
 */
UCLASS(NotPlaceable, hidecategories=Object, NotBlueprintable)
class FOLIAGE_API AInstancedFoliageActor : public AActor
{
	GENERATED_BODY()

public:
	AInstancedFoliageActor(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditAnywhere, Category=Foliage)
	TArray<FFoliagePatch> Patches;

	/** Returns what the actor has of a kind of foliage; null if it has none. */
	FFoliageInfo* FindInfo(const UFoliageType* InType);
	const FFoliageInfo* FindInfo(const UFoliageType* InType) const { return const_cast<AInstancedFoliageActor*>(this)->FindInfo(InType); }

	/** Calls the operation for each kind of foliage, in the order in which the kinds were added, until it returns false. */
	bool ForEachFoliageInfo(TFunctionRef<bool(UFoliageType* FoliageType, FFoliageInfo& FoliageInfo)> InOperation);

	/** Adds instances, and with the first ones of a kind its component. The transforms are relative to the actor. */
	UHierarchicalInstancedStaticMeshComponent* AddFoliage(UFoliageType_InstancedStaticMesh& Type, const TArray<FTransform>& Transforms);

	virtual void PostLoad() override;

private:
	UPROPERTY(Transient)
	TMap<TObjectPtr<UFoliageType>, FFoliageInfo> FoliageInfos;
};
