#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/SoftObjectPtr.h"
#include "KRScannableDetails.generated.h"

class AActor;
class UKRSchematic;
class UTexture2D;
struct FWorldScannableData;

/** An actor that a scanner has found. It outlasts the actor's unloading. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FScannableActorDetails
{
	GENERATED_BODY()

	/** Nothing was found. */
	FScannableActorDetails() = default;
	/** An actor that is null or being destroyed gives empty details. */
	explicit FScannableActorDetails( AActor* actor );
	explicit FScannableActorDetails( const FWorldScannableData& data );

	/** Returns the actor's current location if it is loaded, else the one where it was found. */
	FVector GetActorLocation() const;

	UPROPERTY( BlueprintReadOnly, Category = "Scanning" )
	TSoftObjectPtr<AActor> Actor;

	UPROPERTY( BlueprintReadOnly, Category = "Scanning" )
	FVector ActorLocation = FVector::ZeroVector;
};

/** How a scanner presents one kind of thing. The module only carries this for content. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FScannableDetails
{
	GENERATED_BODY()

	bool HasRequiredSchematic() const { return !RequiredSchematic.IsNull(); }
	/** Returns null if the class is not loaded. */
	TSubclassOf<UKRSchematic> GetRequiredSchematic() const;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	TObjectPtr<UClass> ScannableClass;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	FText DisplayText;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	FColor ScannerLightColor = FColor( 0, 0, 0, 0 );

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	TSoftObjectPtr<UTexture2D> Icon;

	/** The schematic that must be unlocked first, if any. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	TSoftClassPtr<UKRSchematic> RequiredSchematic;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	bool PreCacheAllOfType = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	bool ShouldOverrideDetectionRange = false;

	/** Replaces the scanner's range if ShouldOverrideDetectionRange is set. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Scanning" )
	float NewDetectionRange = 0.f;

	UPROPERTY( Transient, BlueprintReadWrite, Category = "Scanning" )
	int32 NumActorsFound = 0;
};

/**
 * Decides which of the things that a scanner looks for is the closest one that matters. This one accepts every actor of the class.
 *
 * Only the default objects of these classes are used.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRScannableDetails : public UObject
{
	GENERATED_BODY()

public:
	/** Returns empty details if nothing qualifies. The range is compared with the squared distance, and 0 means everywhere. */
	virtual FScannableActorDetails FindClosestRelevantActor( UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const;
};

/** Finds living creatures that attack, and actors of the other classes that the scannable settings name. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRScannableDetailsHostileCreature : public UKRScannableDetails
{
	GENERATED_BODY()

public:
	FScannableActorDetails FindClosestRelevantActor( UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const override;
};

/** Finds pickups that are not empty. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRScannableDetailsRegrowingPickups : public UKRScannableDetails
{
	GENERATED_BODY()

public:
	FScannableActorDetails FindClosestRelevantActor( UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const override;
};

/** Finds the drop pods of the level that have not been looted, loaded or not. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRScannableDetailsHarddrive : public UKRScannableDetails
{
	GENERATED_BODY()

public:
	FScannableActorDetails FindClosestRelevantActor( UWorld* world, const FVector& location, float range, TSubclassOf<AActor> actorClass ) const override;
};
