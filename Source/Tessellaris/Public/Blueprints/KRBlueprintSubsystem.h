#pragma once

#include "KRSubsystem.h"
#include "KRBlueprintSubsystem.generated.h"

class AKRBuildable;
class AKRBuildableBlueprintDesigner;
class UKRBlueprintDescriptor;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnBlueprintDescriptorUpdated, UKRBlueprintDescriptor*, blueprintDescriptor );

/** Keeps the players' factory blueprints. */
UCLASS()
class TESSELLARIS_API AKRBlueprintSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRBlueprintSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRBlueprintSubsystem* Get( const UObject* worldContext );

	const TArray<TObjectPtr<UKRBlueprintDescriptor>>& GetAllBlueprintDescriptors() const { return mAllBlueprintDescriptors; }
	// TODO(Blueprints): creating the descriptors from the blueprint files.
	/** Makes a descriptor known, and broadcasts it. */
	void AddBlueprintDescriptor( UKRBlueprintDescriptor* descriptor );

	/** Chooses the blueprint that the build gun takes up next. One that cannot be built, like null, clears the choice. It is shared by all players. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	void SetActiveBlueprintHologramDescriptor( UKRBlueprintDescriptor* descriptor );
	UKRBlueprintDescriptor* GetActiveBlueprintHologramDescriptor() const { return mActiveBlueprintDescriptor; }

	// TODO(Blueprints): the list of designers and their volumes. Until then, no location is in a designer.
	/** Returns the designer whose volume contains the location, or null. */
	AKRBuildableBlueprintDesigner* IsLocationInsideABlueprintDesigner( const FVector& location ) const { return nullptr; }

	/** The buildings that may not stand in a designer, with their subclasses. */
	UPROPERTY( EditDefaultsOnly, Category = "Blueprint" )
	TArray<TSubclassOf<AKRBuildable>> mBlacklistedDesignerBuildables;

	/** Broadcast when a descriptor has been created or changed. */
	UPROPERTY( BlueprintAssignable, Category = "Blueprint" )
	FOnBlueprintDescriptorUpdated OnBlueprintDescriptorUpdated;

private:
	UPROPERTY()
	TArray<TObjectPtr<UKRBlueprintDescriptor>> mAllBlueprintDescriptors;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mActiveBlueprintDescriptor;
};
