#pragma once

#include "Buildables/KRBuildableSplitterSmart.h"
#include "KRRemoteCallObject.h"
#include "Power/KRLightSourceControlData.h"
#include "MachineCalls.generated.h"

/**
 * The requests with which the windows of single kinds of buildings change their settings.
 *
 * Each acts for the owning player's living character only, on the building that he has open (see UWindowCalls). A request that no window would offer is
 * ignored.
 */
UCLASS()
class SAMPLECONTENT_API UMachineCalls : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	/** The most that the windows offer: for the priority of a load shedder, and for the intensity of a light with 1 for 100 %. */
	static constexpr int32 MaxPriority = 8;
	static constexpr float MaxLightIntensity = 1.f;
	/** The highest rate of an endless source, in items a minute or in cubic metres a second. */
	static constexpr float MaxSupplyRate = 10'000.f;
	/** The highest pressure of an endless spring, in metres of head. */
	static constexpr float MaxPressure = 1'000.f;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Puts a machine on standby, or lets it work again. */
	UFUNCTION( Server, Reliable )
	void Server_SetStandby( bool isOnStandby );
	/** Sets the pending production boost of a machine, with 1 for the usual yield, once it is unlocked. */
	UFUNCTION( Server, Reliable )
	void Server_SetProductionBoost( float boost );
	/** Sets when a load shedder goes off in an overload: higher numbers go first, and 0 never. */
	UFUNCTION( Server, Reliable )
	void Server_SetPriority( int32 priority );
	/** Replaces the rules of a sorter. */
	UFUNCTION( Server, Reliable )
	void Server_SetSortRules( const TArray<FSplitterSortRule>& rules );
	/** Sets the flow that a valve or a pump lets through, in cubic metres per second. A negative rate removes the limit. */
	UFUNCTION( Server, Reliable )
	void Server_SetFlowLimit( float rate );
	/** Empties the open part of a pipe network, or the whole network. */
	UFUNCTION( Server, Reliable )
	void Server_FlushPipes( bool isWholeNetwork );
	/** Turns a lamp on or off, or a lamp desk with all lamps behind it. */
	UFUNCTION( Server, Reliable )
	void Server_SwitchLight( bool isEnabled );
	/** Sets the colour and intensity of a lamp, or those of a lamp desk and all lamps behind it. */
	UFUNCTION( Server, Reliable )
	void Server_SetLight( const FLightSourceControlData& data );
	/** Changes one of the colours that all lamps offer, counted from 0. Lamps that have it change, too. */
	UFUNCTION( Server, Reliable )
	void Server_MixLightColor( uint8 index, FLinearColor color );
	/** Leads the travellers of a tube fork, who choose no exit of their own, to one of its connections, counted from 0. */
	UFUNCTION( Server, Reliable )
	void Server_SetDefaultExit( int32 index );
	/** Sets what an endless source gives, and how much; a rate of 0 means no limit. */
	UFUNCTION( Server, Reliable )
	void Server_SetSupply( TSubclassOf<UKRItemDescriptor> itemClass, float rate );
	/** Sets how much an endless drain swallows, and how much it leaves in itself; a rate of 0 means no limit. */
	UFUNCTION( Server, Reliable )
	void Server_SetDrain( float rate, float minimumContent );
	/** Sets the pressure that an endless spring gives, or below which an endless drain rests, in metres of head. */
	UFUNCTION( Server, Reliable )
	void Server_SetPressure( float pressure );
	/** Opens or closes an endless spring or drain. */
	UFUNCTION( Server, Reliable )
	void Server_SetFlowing( bool isFlowing );

private:
	/** Returns the building that the player has open if it is of this class, or null. */
	template<class T> T* GetOpen() const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UMachineCalls = false;
};
