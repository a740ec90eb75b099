#pragma once

#include "Engine/AssetUserData.h"
#include "Templates/SubclassOf.h"
#include "KRFoliageResourceUserData.generated.h"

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

/** The game's data on a foliage mesh. */
UCLASS( EditInlineNew )
class TESSELLARIS_API UKRFoliageResourceUserData : public UAssetUserData
{
	GENERATED_BODY()

public:
	/** Returns whether any resource user data of the mesh identifies with the class; false for a null mesh. */
	static bool MeshHasIdentifier( const UStaticMesh* mesh, TSubclassOf<UKRFoliageIdentifier> identifier );

	/** Returns whether one of the identifiers is this class or derives from it. A null class matches everything. */
	bool IdentifiesWith( TSubclassOf<UKRFoliageIdentifier> identifier ) const;

	// TODO(World): the drops and effects of the mesh, and the default identifier.

	/** The ways in which the mesh can be removed. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	TArray<TSubclassOf<UKRFoliageIdentifier>> mFoliageIdentifiers;
};
