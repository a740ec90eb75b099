#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomization.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SubclassOf.h"
#include "KRLightweightBuildableInstanceRef.generated.h"

class AKRBuildable;
class AKRLightweightBuildableSubsystem;
class UKRRecipe;
struct FRuntimeBuildableInstanceData;

/**
 * Refers to one lightweight building, and can be saved.
 *
 * The reference is valid while its slot has the transform that it had when the reference was made. So it stays valid when the building is removed,
 * and stops being valid when a load moves another building into the slot. Operations on an invalid reference return false or null.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FLightweightBuildableInstanceRef
{
	GENERATED_BODY()

	/** Points the reference at a slot. With an index outside the array, the reference is invalid. */
	void Initialize( AKRLightweightBuildableSubsystem* subsystem, TSubclassOf<AKRBuildable> buildableClass, int32 index );

	AKRLightweightBuildableSubsystem* GetOwnerSubsystem() const;
	FRuntimeBuildableInstanceData* ResolveBuildableInstanceData() const;
	bool IsValid() const { return ResolveBuildableInstanceData() != nullptr; }

	// The following three must be called on the game thread.

	/** Repaints the building on this machine. */
	bool SetCustomizationData( const FFactoryCustomizationData& customization ) const;
	/** Dismantles the building, and makes the reference invalid. */
	bool Remove();
	/** Returns the building's temporary. Unless something keeps it, it goes at the next cull, which may be in the next frame. */
	AKRBuildable* SpawnTemporaryBuildable() const;

	UPROPERTY( SaveGame )
	TWeakObjectPtr<AKRLightweightBuildableSubsystem> OwnerSubsystem;

	UPROPERTY( SaveGame )
	TSubclassOf<AKRBuildable> BuildableClass;

	UPROPERTY( SaveGame )
	FTransform Transform;

	UPROPERTY( SaveGame )
	TSubclassOf<UKRRecipe> BuiltWithRecipe;

	/** The runtime index of the lightweight; INDEX_NONE for none. */
	UPROPERTY( SaveGame )
	int32 LightweightBuildableID = INDEX_NONE;
};

/** Offers the operations of a lightweight reference to scripts. */
UCLASS()
class TESSELLARIS_API UKRLightweightBuildableBlueprintLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Lightweight" )
	static bool IsLightweightValid( const FLightweightBuildableInstanceRef& instance ) { return instance.IsValid(); }

	/** These three return what the reference has stored, whether or not it is valid. */
	UFUNCTION( BlueprintPure, Category = "Lightweight" )
	static TSubclassOf<AKRBuildable> GetLightweightClass( const FLightweightBuildableInstanceRef& instance ) { return instance.BuildableClass; }
	UFUNCTION( BlueprintPure, Category = "Lightweight" )
	static FTransform GetLightweightTransform( const FLightweightBuildableInstanceRef& instance ) { return instance.Transform; }
	UFUNCTION( BlueprintPure, Category = "Lightweight" )
	static TSubclassOf<UKRRecipe> GetLightweightBuiltWithRecipe( const FLightweightBuildableInstanceRef& instance ) { return instance.BuiltWithRecipe; }

	/** Copies the lightweight's customization. Returns false, and leaves out_customization untouched, for an invalid reference. */
	UFUNCTION( BlueprintCallable, Category = "Lightweight" )
	static bool ResolveLightweightCustomizationData( const FLightweightBuildableInstanceRef& instance, FFactoryCustomizationData& out_customization );

	UFUNCTION( BlueprintCallable, Category = "Lightweight" )
	static void UpdateLightweightCustomizationData( const FLightweightBuildableInstanceRef& instance, const FFactoryCustomizationData& customization )
	{
		instance.SetCustomizationData( customization );
	}

	UFUNCTION( BlueprintCallable, Category = "Lightweight" )
	static void RemoveLightweight( UPARAM( ref ) FLightweightBuildableInstanceRef& instance ) { instance.Remove(); }

	UFUNCTION( BlueprintCallable, Category = "Lightweight" )
	static AKRBuildable* SpawnTemporaryFromLightweight( const FLightweightBuildableInstanceRef& instance ) { return instance.SpawnTemporaryBuildable(); }
};
