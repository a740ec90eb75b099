#pragma once

#include "Engine/AssetUserData.h"
#include "Resources/KRItemDescriptor.h"
#include "Templates/SubclassOf.h"
#include "KRFoliageResourceUserData.generated.h"

class UAkAudioEvent;
class UParticleSystem;
class UStaticMesh;

/** The base of the classes that name a way in which foliage can be removed. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFoliageIdentifier : public UObject
{
	GENERATED_BODY()
};

/** Foliage that gives way to a building. */
UCLASS()
class TESSELLARIS_API UKRFoliageIdentifier_RemovableByBuildings : public UKRFoliageIdentifier
{
	GENERATED_BODY()
};

/** Foliage that can be picked by hand. */
UCLASS()
class TESSELLARIS_API UKRFoliageIdentifier_Pickupable : public UKRFoliageIdentifier_RemovableByBuildings
{
	GENERATED_BODY()
};

/** Foliage that a chainsaw can fell. */
UCLASS()
class TESSELLARIS_API UKRFoliageIdentifier_Chainsawable : public UKRFoliageIdentifier
{
	GENERATED_BODY()
};

/** Decorated foliage that a chainsaw can fell. */
UCLASS()
class TESSELLARIS_API UKRFoliageIdentifier_ChainsawableXmasTree : public UKRFoliageIdentifier_Chainsawable
{
	GENERATED_BODY()
};

/** Foliage that a vehicle can run over. */
UCLASS()
class TESSELLARIS_API UKRFoliageIdentifier_VehicleDestroyable : public UKRFoliageIdentifier
{
	GENERATED_BODY()
};

/** Foliage that a blast can destroy. */
UCLASS()
class TESSELLARIS_API UKRFoliageIdentifier_ExplosiveDestroyable : public UKRFoliageIdentifier
{
	GENERATED_BODY()
};

/** What a foliage mesh is to the effects that react to plants and rocks nearby. */
UENUM( BlueprintType )
enum class EProximityEffectTypes : uint8
{
	PET_None,
	PET_Bush,
	PET_Tree,
	PET_Rock,
	PET_Flower,
	PET_Mushroom,
};

/** The game's data on a foliage mesh. Where a function takes a mesh, the mesh's first data of this class counts. */
UCLASS( EditInlineNew )
class TESSELLARIS_API UKRFoliageResourceUserData : public UAssetUserData
{
	GENERATED_BODY()

public:
	/** Makes a mesh without identifiers pickupable, and drops invalid ones. */
	void PostLoad() override;

	/** Returns whether any resource user data of the mesh identifies with the class; false for a null mesh. */
	static bool MeshHasIdentifier( const UStaticMesh* mesh, TSubclassOf<UKRFoliageIdentifier> identifier );

	/** Returns whether one of the identifiers is this class or derives from it. A null class matches everything. */
	bool IdentifiesWith( TSubclassOf<UKRFoliageIdentifier> identifier ) const;

	/** Returns the data of the mesh; null if it has none. */
	static const UKRFoliageResourceUserData* Find( const UStaticMesh* mesh );

	// These return PET_None, nothing or false for a mesh without data.
	UFUNCTION( BlueprintPure, Category = "Foliage" )
	static EProximityEffectTypes GetProximityEffectTypeByMesh( const UStaticMesh* mesh );
	UFUNCTION( BlueprintPure, Category = "Foliage" )
	static TArray<int32> GetProximityEffectIdsByMesh( const UStaticMesh* mesh );
	UFUNCTION( BlueprintPure, Category = "Foliage" )
	static bool GetIsCaveTypeByMesh( const UStaticMesh* mesh );

	/** Returns the effect of an explosion, or in its absence that of a vehicle or of a pickup. */
	UParticleSystem* GetExplosionDestroyedEffect() const;

	/** Returns the names of the items that the foliage is certain to yield. The data may be null. */
	static FText GetLookAtText( const UKRFoliageResourceUserData* userData );

	/** What a player gets for an instance. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	TArray<FItemDropWithChance> mPickupItems;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	TObjectPtr<UAkAudioEvent> mPickupEvent;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	TObjectPtr<UParticleSystem> mPickupEffect;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	TObjectPtr<UAkAudioEvent> mVehicleDestroyedEvent;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	TObjectPtr<UParticleSystem> mVehicleDestroyedEffect;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	TObjectPtr<UParticleSystem> mExplosionDestroyedEffect;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	int32 mFXPriority = 0;

	/** The ways in which the mesh can be removed. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	TArray<TSubclassOf<UKRFoliageIdentifier>> mFoliageIdentifiers;

	/** The mesh with which content lets a felled instance drop. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Foliage" )
	TObjectPtr<UStaticMesh> mPhysicsMesh;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Proximity" )
	EProximityEffectTypes EffectCategory = EProximityEffectTypes::PET_None;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Proximity" )
	TArray<int32> FoliageTypeIDs;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Proximity" )
	bool bIsCaveMesh = false;
};
