#pragma once

#include "Buildables/KRClipboardRCO.h"
#include "Buildables/KRFactoryClipboard.h"
#include "KRShardClipboard.generated.h"

class AKRBuildableFactory;
class UKRPowerShardDescriptor;

/** The copied potential, production boost and shards of a factory. Each family of machines has a subclass, and accepts only that one. */
UCLASS( Abstract )
class TESSELLARIS_API UKRShardClipboardSettings : public UKRFactoryClipboardSettings
{
	GENERATED_BODY()

public:
	/** Takes over the machine's pending values and the classes of its shards. The log line names the machine as familyName. */
	void CopyFrom( const AKRBuildableFactory& machine, const TCHAR* familyName );

	/**
	 * Works out what the local player's shards can reach, and asks the server to paste the settings through the remote call object of class RCOType.
	 *
	 * @param familyArguments what the family's Server_PasteSettings takes between the player and the potential.
	 * @return false if the local player has no character or no such object. Nothing is sent then.
	 */
	template<class RCOType, class MachineType, class... ArgumentTypes> bool PasteOnto( MachineType& machine, ArgumentTypes... familyArguments )
	{
		RCOType* const RemoteCalls = UKRClipboardRCO::FindForLocalPlayer<RCOType>( machine.GetWorld() );
		if( !RemoteCalls )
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
	void ComputeReachableValues( AKRBuildableFactory& machine, AKRCharacterPlayer* player );
};

/** The server's side of a paste onto a factory. */
UCLASS( Abstract )
class TESSELLARIS_API UKRShardClipboardRCO : public UKRClipboardRCO
{
	GENERATED_BODY()

protected:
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
};
