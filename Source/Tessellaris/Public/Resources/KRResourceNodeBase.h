#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNodeType.h"
#include "Save/KRSaveInterface.h"
#include "KRResourceNodeBase.generated.h"

// TODO(Resources): use and look-at, significance, clearance, map reveals, the highlight, and the collision box and decal.

/** A fixed place that a resource comes from. Occupation is not saved: a building occupies its node again when it begins play. */
UCLASS( Abstract )
class TESSELLARIS_API AKRResourceNodeBase : public AKRStaticReplicatedActor, public IKRExtractableResourceInterface, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRExtractableResourceInterface
	void SetIsOccupied( bool occupied ) override;
	bool IsOccupied() const override { return mIsOccupied; }
	bool CanBecomeOccupied() const override { return true; }
	bool HasAnyResources() const override { return false; }
	TSubclassOf<UKRResourceDescriptor> GetResourceClass() const override { return mResourceClass; }
	int32 ExtractResource( int32 amount ) override { return 0; }
	float GetExtractionSpeedMultiplier() const override { return 0.f; }
	FVector GetPlacementLocation( const FVector& hitLocation ) const override { return GetActorLocation(); }
	bool CanPlaceResourceExtractor() const override { return false; }

	void InitResource( TSubclassOf<UKRResourceDescriptor> resourceClass ) { mResourceClass = resourceClass; }
	EResourceForm GetResourceForm() const { return UKRItemDescriptor::GetForm( mResourceClass ); }
	FText GetResourceName() const { return UKRItemDescriptor::GetItemName( mResourceClass ); }
	EResourceNodeType GetResourceNodeType() const { return mResourceNodeType; }

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource" )
	void OnIsOccupiedChanged( bool newIsOccupied );

	/** The server calls this too. */
	UFUNCTION()
	virtual void OnRep_IsOccupied() { OnIsOccupiedChanged( mIsOccupied ); }

	UPROPERTY( EditAnywhere, Category = "Resource" )
	TSubclassOf<UKRResourceDescriptor> mResourceClass;

	UPROPERTY( ReplicatedUsing=OnRep_IsOccupied )
	bool mIsOccupied = false;

	EResourceNodeType mResourceNodeType = EResourceNodeType::Node;
};
