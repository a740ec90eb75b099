#pragma once

#include "Resources/KRResourceNodeBase.h"
#include "KRResourceNodeFrackingCore.generated.h"

class AKRBuildableFrackingActivator;
class AKRResourceNodeFrackingSatellite;

/** The centre of a fracking site. It yields nothing itself: the activator that is built on it switches the satellites around it on. */
UCLASS()
class TESSELLARIS_API AKRResourceNodeFrackingCore : public AKRResourceNodeBase
{
	GENERATED_BODY()

public:
	AKRResourceNodeFrackingCore() { mResourceNodeType = EResourceNodeType::FrackingCore; }

	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	bool CanPlaceResourceExtractor() const override { return true; }

	/** Adds a satellite to the site. Each satellite calls this once, when it begins play. */
	void RegisterSatellite( AKRResourceNodeFrackingSatellite* satellite );

	/** Appends the satellites that still exist. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	void GetSatellites( TArray<AKRResourceNodeFrackingSatellite*>& out_Satellites ) const;
	/** Returns the number of occupied satellites. numSatellites receives the number of all that have registered, the destroyed ones included. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	int32 GetNumOccupiedSatellites( int32& numSatellites ) const;
	/** Returns whether no satellite is free, which is also true of a site without satellites. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	bool IsAllSatellitesOccupied() const;
	/** Counts the satellites that still exist and satisfy the predicate. */
	int32 CountSatellites( TFunctionRef<bool( const AKRResourceNodeFrackingSatellite& )> predicate ) const;

	/** Switches all satellites on or off, through tasks on the game thread. */
	void Factory_SetSatellitesActive( bool active );

	/** Updates the core on the map, where it counts as occupied once all satellites are. */
	void OnSatelliteIsOccupiedChanged( AKRResourceNodeFrackingSatellite* satellite ) { RefreshRepresentation(); }

	/** Returns the activator that stands on the core, or null. Only the server knows it. */
	AKRBuildableFrackingActivator* GetActivator() const;
	void SetActivator( AKRBuildableFrackingActivator* activator );

private:
	/** May hold stale entries. */
	TArray<TWeakObjectPtr<AKRResourceNodeFrackingSatellite>> mSatellites;

	TWeakObjectPtr<AKRBuildableFrackingActivator> mActivator;
};
