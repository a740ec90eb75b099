#pragma once

#include "Buildables/KRClipboardRCO.h"
#include "Buildables/KRFactoryClipboard.h"
#include "KRShardClipboard.generated.h"

class AKRBuildableFactory;
class UKRPowerShardDescriptor;
class UKRShardClipboardRCO;

/** The copied potential, production boost and shards of a factory. Each family of machines has a subclass, and accepts only that one. */
UCLASS( Abstract )
class TESSELLARIS_API UKRShardClipboardSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	/**
	 * Takes over the machine's pending values and the classes of its shards. The log line names the machine as familyName.
	 *
	 * A client knows these values only while the machine's window is open. So it also asks the server for them, through the remote call object of class
	 * remoteCallsClass, and the settings cannot be pasted before the answer is there.
	 */
	void CopyFrom( const AKRBuildableFactory& machine, const TCHAR* familyName, TSubclassOf<UKRShardClipboardRCO> remoteCallsClass );

	/**
	 * Works out what the local player's shards can reach, and asks the server to paste the settings through the remote call object of class RCOType.
	 *
	 * @param familyArguments what the family's Server_PasteSettings takes between the player and the potential.
	 * @return false if the settings are not complete yet, or if the local player has no character or no such object. Nothing is sent then.
	 */
	template<class RCOType, class MachineType, class... ArgumentTypes> bool PasteOnto( MachineType& machine, ArgumentTypes... familyArguments )
	{
		RCOType* const RemoteCalls = UKRClipboardRCO::FindForLocalPlayer<RCOType>( machine.GetWorld() );
		if( mIsIncomplete || !RemoteCalls )
		{
			return false;
		}
		AKRCharacterPlayer* const Player = RemoteCalls->GetPastingPlayer();
		ComputeReachableValues( machine, Player );
		RemoteCalls->Server_PasteSettings(
			&machine, Player, familyArguments..., mTargetPotential, mTargetProductionBoost, mOverclockingShardDescriptor, mProductionBoostShardDescriptor );
		return true;
	}

	/** The pending values of the copied machine. */
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mTargetPotential = 0.f;
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mTargetProductionBoost = 0.f;

	/** What the last paste could reach with the shards at hand. */
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mReachablePotential = 0.f;
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	float mReachableProductionBoost = 0.f;

	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	TSubclassOf<UKRPowerShardDescriptor> mOverclockingShardDescriptor;
	UPROPERTY( BlueprintReadWrite, Category = "Clipboard" )
	TSubclassOf<UKRPowerShardDescriptor> mProductionBoostShardDescriptor;

private:
	friend UKRShardClipboardRCO;

	void ComputeReachableValues( AKRBuildableFactory& machine, AKRCharacterPlayer* player );

	/** Whether the server's values are still missing. They never come if the machine was dismantled before the server got the request. */
	UPROPERTY()
	bool mIsIncomplete = false;
};

/** Brings a client the values of a factory that its player copies, and is the server's side of a paste onto one. */
UCLASS( Abstract )
class TESSELLARIS_API UKRShardClipboardRCO : public UKRClipboardRCO
{
	GENERATED_BODY()

public:
	/** Asks the server for the values of the machine, and completes the settings with the answer. Client only. */
	void RequestValues( const AKRBuildableFactory& machine, UKRShardClipboardSettings& settings );

protected:
	/** Answers each request, in their order. */
	UFUNCTION( Server, Reliable )
	void Server_RequestValues( AKRBuildableFactory* machine );
	/** Completes the oldest settings that wait. If the machine is gone, they stay incomplete, and the other arguments mean nothing. */
	UFUNCTION( Client, Reliable )
	void Client_ReceiveValues( bool isMachineInPlay, float potential, float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard,
		TSubclassOf<UKRPowerShardDescriptor> productionBoostShard );

	/**
	 * Returns whether the machine is in play, the player is the caller's own character and the values are finite.
	 * A refusal is logged, unless the machine or the player is null, as it is when the actor was destroyed while the call was on its way.
	 */
	bool AcceptPaste( const AKRBuildableFactory* machine, const AKRCharacterPlayer* player, float overclock, float productionBoost ) const;
	/** Logs why a paste is refused, and returns false. */
	static bool RefusePaste( const AKRBuildableFactory& machine, const TCHAR* reason );

	/** Moves shards between the player and the machine, and makes the values that they reach the pending ones. */
	static void ApplyPaste( AKRBuildableFactory& machine, AKRCharacterPlayer* player, float overclock, float productionBoost,
		TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard );

private:
	/** The client's settings that wait for their answers, in the order of the requests. */
	TArray<TWeakObjectPtr<UKRShardClipboardSettings>> mIncompleteSettings;
};
