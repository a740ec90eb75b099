#pragma once

#include "Resources/KRFrackingSatelliteState.h"
#include "Resources/KRResourceNode.h"
#include "KRResourceNodeFrackingSatellite.generated.h"

class AKRBuildableFrackingExtractor;
class AKRResourceNodeFrackingCore;

/** A node of a fracking site. It yields only while the activator on the site's core produces, and takes an extractor only after it was active once. */
UCLASS()
class TESSELLARIS_API AKRResourceNodeFrackingSatellite : public AKRResourceNode
{
	GENERATED_BODY()

public:
	AKRResourceNodeFrackingSatellite();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void OnConstruction( const FTransform& transform ) override;
	void BeginPlay() override;

	// IKRExtractableResourceInterface
	/** Freeing the satellite also clears its extractor. */
	void SetIsOccupied( bool occupied ) override;
	bool CanPlaceResourceExtractor() const override { return mState != EFrackingSatelliteState::FSS_Untouched; }

	UFUNCTION( BlueprintPure, Category = "Fracking" )
	EFrackingSatelliteState GetState() const { return mState; }
	bool IsActive() const { return mState == EFrackingSatelliteState::FSS_Active; }
	/** Switches the satellite on or off. Switching an untouched satellite off leaves it untouched. Game thread only. */
	void SetActive( bool active );
	/** Posts SetActive to the game thread. Switching on a satellite that is active already posts nothing. */
	void Factory_SetActive( bool active );

	/** Returns the core of the site; null if it is not set or has been destroyed. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	AKRResourceNodeFrackingCore* GetCore() const;

	/** Returns the extractor that stands on the satellite, or null. Only the server knows it. */
	AKRBuildableFrackingExtractor* GetExtractor() const;
	/** Stores the extractor, which may be null, and lets the site's activator count its extractors again. */
	void SetExtractor( AKRBuildableFrackingExtractor* extractor );

protected:
	void OnRep_IsOccupied() override;

	/** The server calls this too. */
	UFUNCTION()
	void OnRep_State();

	/** Raises OnStateChanged, tells the extractor and updates the highlight. */
	void OnStateChanged_Native( EFrackingSatelliteState state, bool isFirstTimeActivated );
	UFUNCTION( BlueprintImplementableEvent, Category = "Fracking" )
	void OnStateChanged( EFrackingSatelliteState state, bool isFirstTimeActivated );

	UPROPERTY( EditInstanceOnly, Category = "Fracking" )
	TObjectPtr<AKRResourceNodeFrackingCore> mCore;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_State )
	EFrackingSatelliteState mState = EFrackingSatelliteState::FSS_Untouched;

private:
	/** Works like GetCore, but logs an error if there is none. */
	AKRResourceNodeFrackingCore* GetCoreOrLog() const;
	/** Allows the highlight only on an active satellite that is free. */
	void UpdateHighlight();

	/** The state that OnRep_State handled last, or that the satellite began play with. */
	EFrackingSatelliteState mPreviousState = EFrackingSatelliteState::FSS_Untouched;

	TWeakObjectPtr<AKRBuildableFrackingExtractor> mExtractor;
};
