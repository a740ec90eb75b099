#pragma once

#include "Components/SceneComponent.h"
#include "Save/KRSaveInterface.h"
#include "KRConnectionComponent.generated.h"

class AKRBuildableBlueprintDesigner;

/** The base of every component that joins one buildable to another: item ports, power sockets, pipe ends and track ends. It is saved with its owner. */
UCLASS()
class TESSELLARIS_API UKRConnectionComponent : public USceneComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** Returns the blueprint designer in which the owning buildable or hologram stands, or null in the open world. */
	AKRBuildableBlueprintDesigner* GetOuterBlueprintDesigner() const;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

protected:
	/** Returns true if both connections stand in the same blueprint designer or both in the open world. Otherwise logs that they cannot be joined. */
	bool CheckSameBlueprintDesigner( const UKRConnectionComponent& other ) const;

	/** Returns true if the component has an owner, and the owner has authority. */
	bool OwnerHasAuthority() const;

	/** Wakes the owner, so that a changed link reaches the clients. */
	void FlushOwnerNetDormancy() const;

	/** Returns the world location of the point that lies the distance ahead of the component, in the component's own scale. */
	FVector GetLocationAhead( float distance ) const { return GetComponentTransform().TransformPosition( FVector( distance, 0.0, 0.0 ) ); }
};
