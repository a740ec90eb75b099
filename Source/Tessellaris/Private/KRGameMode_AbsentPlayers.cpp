// Which absent players a session remembers, who of them a joining player is, and how many strangers it lets in.

#include "Character/KRCharacterPlayer.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Online/KRClientIdentity.h"
#include "Player/KRPlayerSettings.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "WheeledVehicles/KRDriveablePawn.h"

#include <tuple>

namespace
{
	AKRCharacterPlayer* GetBody( const AKRPlayerState& state )
	{
		AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>( state.GetOwnedPawn() );
		return IsValid( Body ) && !Body->IsPossessed() ? Body : nullptr;
	}

	/** Returns what the player's body holds, and what he would get back with his next one. */
	TArray<FInventoryStack> GetBelongings( AKRPlayerState& state )
	{
		const FInventoryToRespawnWith& Kept = state.GetInventoryToRespawnWith();
		TArray<FInventoryStack> Stacks = Kept.mInventoryStacks;
		Stacks.Append( Kept.mCentralStoragePendingInventoryStacks );
		for( const TPair<EEquipmentSlot, FArrayOfInventoryStacksHolder>& Slot : Kept.mEquipmentPairs )
		{
			Stacks.Append( Slot.Value.Stacks );
		}
		if( const AKRCharacterPlayer* const Body = GetBody( state ) )
		{
			for( const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>( Body ) )
			{
				Inventory->GetInventoryStacks( Stacks );
			}
		}
		Stacks.RemoveAll( []( const FInventoryStack& stack ) { return !stack.HasItems(); } );
		return Stacks;
	}

	bool HasMoreThanStartItems( AKRPlayerState& state )
	{
		TMap<FSoftObjectPath, int32> NumExtra;
		for( const TPair<TSoftClassPtr<UKRItemDescriptor>, int32>& Item : GetDefault<UKRPlayerSettings>()->mStartingItems )
		{
			NumExtra.Add( Item.Key.ToSoftObjectPath(), -Item.Value );
		}
		for( const FInventoryStack& Stack : GetBelongings( state ) )
		{
			int32& Num = NumExtra.FindOrAdd( FSoftObjectPath( Stack.Item.ItemClass.Get() ) );
			Num += Stack.NumItems;
			if( Num > 0 )
			{
				return true;
			}
		}
		return false;
	}

	int64 GetNumBuilt( AKRPlayerState& state )
	{
		const AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( state.GetWorld() );
		return Statistics ? Statistics->GetNumBuilt( &state ) : 0;
	}

	/**
	 * Returns whether a player wants the first of two states back that match him equally well. He has both if he started a second client while he played, and
	 * did little there. The start time cannot decide alone, because all loaded states have the same.
	 */
	bool IsPreferred( AKRPlayerState& state, AKRPlayerState& other )
	{
		const auto Rate = []( AKRPlayerState& each ) { return std::tuple( GetNumBuilt( each ), HasMoreThanStartItems( each ), -each.GetStartTime() ); };
		return Rate( state ) > Rate( other );
	}
}

void AKRGameMode::AddInactivePlayer( APlayerState* PlayerState, APlayerController* PC )
{
	// A player may have played at two machines. The engine would destroy the state of the body that he left first, and nobody could get at its items any more.
	for( APlayerState* const Other : InactivePlayerArray )
	{
		if( IsValid( Other ) && Other->GetUniqueId() == PlayerState->GetUniqueId() )
		{
			Other->SetUniqueId( FUniqueNetIdRepl() );
		}
	}
	{
		const TGuardValue<int32> NoLimit( MaxInactivePlayers, 0 ); // The engine would drop the oldest one, whatever he has.
		Super::AddInactivePlayer( PlayerState, PC );
	}
	while( MaxInactivePlayers > 0 && InactivePlayerArray.Num() > MaxInactivePlayers )
	{
		AKRPlayerState* const State = FindInactivePlayerToForget();
		if( !State )
		{
			return;
		}
		UE_LOG( LogGame, Warning, TEXT( "More than %d players are inactive: the player state %s of '%s' is dropped" ), MaxInactivePlayers, *State->GetName(),
			*State->GetPlayerName() );
		RemoveInactivePlayer( *State );
	}
}

AKRPlayerState* AKRGameMode::FindInactivePlayerToForget() const
{
	AKRPlayerState* OldestBuilder = nullptr;
	for( APlayerState* const Each : InactivePlayerArray )
	{
		AKRPlayerState* const State = Cast<AKRPlayerState>( Each );
		if( !IsValid( State ) || HasMoreThanStartItems( *State ) )
		{
			continue;
		}
		if( GetNumBuilt( *State ) == 0 )
		{
			return State;
		}
		OldestBuilder = OldestBuilder ? OldestBuilder : State;
	}
	return OldestBuilder;
}

AKRPlayerState* AKRGameMode::ChooseInactiveState( const APlayerController& controller ) const
{
	const AKRPlayerState* const FreshState = controller.GetPlayerState<AKRPlayerState>();
	AKRPlayerState* Best = nullptr;
	AKRPlayerState* FirstAlive = nullptr;
	float BestScore = 0.f;
	for( APlayerState* const Inactive : InactivePlayerArray )
	{
		AKRPlayerState* const State = Cast<AKRPlayerState>( Inactive );
		const float Score = State && FreshState ? KRClientIdentityMatchScore( FreshState->GetClientIdentity(), State->GetClientIdentity() ) : 0.f;
		if( Score > BestScore || ( Best && Score == BestScore && IsPreferred( *State, *Best ) ) )
		{
			Best = State;
			BestScore = Score;
		}
		const AKRCharacterPlayer* const Body = State ? Cast<AKRCharacterPlayer>( State->GetOwnedPawn() ) : nullptr;
		if( !FirstAlive && IsValid( Body ) && Body->IsAliveAndWell() )
		{
			FirstAlive = State;
		}
	}

	const ULocalPlayer* const LocalPlayer = controller.GetLocalPlayer();
	const bool IsOfflineHost = LocalPlayer && !LocalPlayer->GetPreferredUniqueNetId().IsValid();
	if( Best || !FirstAlive || !( mAllowPossessAny || IsOfflineHost ) )
	{
		return Best;
	}
	UE_LOG( LogGame, Log, TEXT( "AllowPossessAny taking over first inactive state (%s) for player state (%s) " ), *FirstAlive->GetName(),
		*controller.PlayerState->GetName() );
	return FirstAlive;
}

void AKRGameMode::RemoveInactivePlayer( AKRPlayerState& state )
{
	if( AKRCharacterPlayer* const Body = GetBody( state ) )
	{
		if( AKRDriveablePawn* const Vehicle = Body->GetDrivenVehicle(); IsValid( Vehicle ) && Vehicle->GetDriver() == Body )
		{
			Vehicle->Server_DriverLeave();
		}
		Body->Destroy();
	}
	InactivePlayerArray.Remove( &state );
	state.Destroy();
}

void AKRGameMode::SubtractIdentity( AKRPlayerState& state, const FClientIdentityInfo& identity )
{
	const bool HadIdentity = !state.GetClientIdentity().IsEmpty();
	state.SetClientIdentity( KRSubtractClientIdentity( state.GetClientIdentity(), identity ) );
	state.SetUniqueId( FUniqueNetIdRepl() );
	if( !HadIdentity || !state.GetClientIdentity().IsEmpty() )
	{
		return;
	}

	// Nobody can get this state back any more, but the next player without an identity would match it.
	if( const TArray<FInventoryStack> Belongings = GetBelongings( state ); !Belongings.IsEmpty() )
	{
		// Who left while he was dead has no body, but may have items that he would have got with the next one.
		AActor* const Body = GetBody( state );
		AActor* const Place = Body ? Body : FindPlayerStart( nullptr );
		AKRCrate* Crate = nullptr;
		AKRItemPickup_Spawnable::SpawnInventoryCrate( GetWorld(), Belongings, Place->GetActorLocation(), { Place }, Crate, EKRCrateType::CT_DeathCrate );
	}
	RemoveInactivePlayer( state );
}

// ---------------------------------------------------------------------------------------------------------------------
// Strangers

bool AKRGameMode::IsKnownPlayer( const FClientIdentityInfo& identity ) const
{
	const auto IsSame = [ &identity ]( const APlayerState* state )
	{
		const AKRPlayerState* const Player = Cast<AKRPlayerState>( state );
		return IsValid( Player ) && KRClientIdentityMatchScore( identity, Player->GetClientIdentity() ) > 0.f;
	};
	return InactivePlayerArray.ContainsByPredicate( IsSame ) || ( GameState && GameState->PlayerArray.ContainsByPredicate( IsSame ) );
}

bool AKRGameMode::AdmitStranger( const FString& host )
{
	constexpr double SecondsPerStranger = 60.0;
	const double Now = GetWorld()->GetRealTimeSeconds();
	for( auto It = mStrangersByHost.CreateIterator(); It; ++It )
	{
		if( It.Value() <= Now )
		{
			It.RemoveCurrent();
		}
	}
	// Each stranger puts off the time from which the host may again send as many at once as at first.
	double& FreeTime = mStrangersByHost.FindOrAdd( host, Now );
	if( FreeTime - Now > ( mMaxStrangersPerAddress - 1 ) * SecondsPerStranger )
	{
		return false;
	}
	FreeTime += SecondsPerStranger;
	return true;
}
