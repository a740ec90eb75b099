/*
 * Mines a resource node in timed cycles and gives the player items for each accepted cycle. On the
 * server and on the holder's own machine, Tick first refreshes mPendingResourceNode, the node in
 * reach, and then lets UpdateActiveMining start, advance or stop work on mActiveResourceNode. A
 * client starts by itself and reports to the server, which looks for the node with its own overlap
 * and can order a stop. When a player uses a node the path is reversed: the server equips the
 * miner, starts, and then tells the client. mIsCycleCredited paces the rewards: a report sets it,
 * and a full cycle of progress clears it.
 */
#include "Equipment/KRResourceMiner.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KROutlineComponent.h"
#include "Resources/KRResourceNode.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceMiner )

/** The server's clock may run ahead of the owner's reports by this, in seconds. */
static constexpr float MiningCycleTolerance = 0.5f;

AKRResourceMiner::AKRResourceMiner()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_ResourceCollector;
	mNeedsDefaultEquipmentMappingContext = true;
	mDefaultEquipmentActions = uint8( EDefaultEquipmentAction::PrimaryFire );
}

void AKRResourceMiner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The owner starts and stops by its own reckoning, so a replicated value would overwrite its
	// state. OnRep_ActiveResourceNode therefore serves the other clients.
	DOREPLIFETIME_CONDITION( AKRResourceMiner, mActiveResourceNode, COND_SkipOwner );
}

void AKRResourceMiner::OnRep_ActiveResourceNode( AKRResourceNode* oldResourceNode )
{
	// A direct change from one node to another arrives here as a start alone, with no stop event
	// for the old node.
	if( mActiveResourceNode )
	{
		K2_OnStartedMining();
	}
	else if( oldResourceNode )
	{
		K2_OnStoppedMining( oldResourceNode );
	}
}

AKRCharacterPlayer* AKRResourceMiner::FindMiningCharacter() const
{
	// The owner stands in when there is no instigator character, so that a use request can still
	// find whom to equip.
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	return Character ? Character : Cast<AKRCharacterPlayer>( GetOwner() );
}

bool AKRResourceMiner::IsPressLong() const { return GetWorld()->GetTimeSeconds() - mPressTime >= mMaximumHoldDurationToToggle; }

// ---------------------------------------------------------------------------------------------------------------------
// The node that the miner points at

AKRResourceNode* AKRResourceMiner::TraceForResourceNode( const AKRCharacterPlayer& character ) const
{
	FVector Start;
	FRotator Rotation;
	// A player's view point follows the camera, so the trace goes where the player looks. The
	// character's eyes serve when no player controller is at hand.
	if( const APlayerController* const Controller = Cast<APlayerController>( character.GetController() ) )
	{
		Controller->GetPlayerViewPoint( Start, Rotation );
	}
	else
	{
		character.GetActorEyesViewPoint( Start, Rotation );
	}
	FCollisionQueryParams Params( SCENE_QUERY_STAT( ResourceMiner ), false, this );
	Params.AddIgnoredActor( &character );
	FHitResult Hit;
	GetWorld()->LineTraceSingleByProfile( Hit, Start, Start + Rotation.Vector() * character.GetUseDistance(), TEXT( "Resource" ), Params );
	// The result is null when the trace hits nothing, and also when some other kind of actor is
	// hit first.
	return Cast<AKRResourceNode>( Hit.GetActor() );
}

AKRResourceNode* AKRResourceMiner::OverlapForResourceNode( const AKRCharacterPlayer& character, const AKRResourceNode* preferredNode ) const
{
	constexpr float Margin = 100.f; // The player may have moved since he looked.
	FVector Center;
	FRotator Rotation;
	character.GetActorEyesViewPoint( Center, Rotation );
	FCollisionQueryParams Params( SCENE_QUERY_STAT( ResourceMiner ), false, this );
	Params.AddIgnoredActor( &character );
	TArray<FOverlapResult> Overlaps;
	// The sphere ignores where the character looks, so this tests reach and not aim. A use
	// distance of 300 gives a radius of 400.
	GetWorld()->OverlapMultiByProfile(
		Overlaps, Center, FQuat::Identity, TEXT( "Resource" ), FCollisionShape::MakeSphere( character.GetUseDistance() + Margin ), Params );
	AKRResourceNode* First = nullptr;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AKRResourceNode* const Node = Cast<AKRResourceNode>( Overlap.GetActor() );
		// The preferred node wins wherever it stands in the list. Without this, two nodes in reach
		// could make the miner jump from one to the other.
		if( Node && Node == preferredNode )
		{
			return Node;
		}
		First = First ? First : Node;
	}
	return First;
}

void AKRResourceMiner::UpdatePendingResourceNode( AKRResourceNode* preferredNode )
{
	AKRResourceNode* const Previous = mPendingResourceNode;
	const AKRCharacterPlayer* const Character = FindMiningCharacter();
	if( !Character )
	{
		mPendingResourceNode = nullptr;
	}
	else
	{
		// The local player's aim decides alone, and preferredNode is ignored there. Elsewhere
		// preferredNode carries the choice already made, and the overlap only confirms that it is
		// in reach.
		mPendingResourceNode = IsLocalInstigator() ? TraceForResourceNode( *Character ) : OverlapForResourceNode( *Character, preferredNode );
	}
	if( mPendingResourceNode != Previous )
	{
		OnPendingResourceNodeChanged( Previous );
	}
}

void AKRResourceMiner::OnPendingResourceNodeChanged_Implementation( AKRResourceNode* oldResourceNode )
{
	const AKRCharacterPlayer* const Character = FindMiningCharacter();
	UKROutlineComponent* const Outline = Character && IsLocalInstigator() ? Character->GetOutline() : nullptr;
	// The old node may have been destroyed since it was outlined, hence IsValid. Hiding comes
	// before showing, so that one node at most is left outlined by the miner.
	if( Outline && IsValid( oldResourceNode ) )
	{
		Outline->HideOutline( oldResourceNode );
	}
	if( Outline && mPendingResourceNode )
	{
		Outline->ShowOutline( mPendingResourceNode, EOutlineColor::OC_USABLE, true, false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Mining

void AKRResourceMiner::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// Other clients do no mining of their own; they learn of it through OnRep_ActiveResourceNode.
	if( !Character || !IsEquipped() || !( HasAuthority() || IsLocalInstigator() ) )
	{
		return;
	}
	// This must come before UpdateActiveMining, which compares the active node with the pending
	// one. Passing the active node keeps the overlap on it while it stays in reach.
	UpdatePendingResourceNode( mActiveResourceNode );
	UpdateActiveMining( deltaSeconds );
	// A miner held only as an override gives the hands back once nothing is being mined. The flag
	// falls again when mining starts or the miner is put away.
	if( IsLocalInstigator() && !mActiveResourceNode && mOverrideEquipment && !mIsLeavingHands )
	{
		mIsLeavingHands = true; // A second request might end the next override.
		Character->ClearOverrideEquipment( this );
	}
}

void AKRResourceMiner::UpdateActiveMining( float deltaSeconds )
{
	if( mActiveResourceNode )
	{
		// Losing the node ends mining just as losing the wish does. Because of the return, a new
		// node can be started by the next update at the earliest.
		if( !mWantsToMine || mActiveResourceNode != mPendingResourceNode )
		{
			ClearActiveResourceNode();
			return;
		}
		mMiningProgress += deltaSeconds;
		// With a cycle of 2 s, the local player's credit is cleared at 2.0 s of progress, but the
		// server clears that of a remote player at 1.5 s, so a report that arrives a little early
		// is still accepted.
		if( mMiningProgress >= mMiningCycleDuration - ( IsLocalInstigator() ? 0.f : MiningCycleTolerance ) )
		{
			mMiningProgress = 0.f;
			mIsCycleCredited = false;
		}
	}
	else if( mWantsToMine && mPendingResourceNode )
	{
		mActiveResourceNode = mPendingResourceNode;
		mIsLeavingHands = false;
		// With a cycle of 2 s and a reward at 10.0, a start at 11.5 or later clears the credit. An
		// earlier start keeps both the credit and the progress made so far.
		if( mIsCycleCredited && GetWorld()->GetTimeSeconds() - mRewardTime >= mMiningCycleDuration - MiningCycleTolerance )
		{
			// The pause was as long as a cycle, so the first report may come at once again.
			mMiningProgress = 0.f;
			mIsCycleCredited = false;
		}
		K2_OnStartedMining();
		// The client has already started when the server hears of it. If the server began first
		// and is on the same node, the report adds no progress.
		if( !HasAuthority() )
		{
			Server_ClientStartedMining( mActiveResourceNode );
		}
	}
}

void AKRResourceMiner::ClearActiveResourceNode()
{
	// Kept because the stop event needs the node after the field has been cleared.
	AKRResourceNode* const Previous = mActiveResourceNode;
	mActiveResourceNode = nullptr;
	// For a remote owner the wish is dropped too, and the client is told to stop; otherwise the
	// next tick here would start again. On the client the other branch runs, so the order does not
	// come back.
	if( IsOwnerRemote() )
	{
		mWantsToMine = false;
		Client_ForceStopMining();
	}
	else
	{
		mIsCycleCredited = false; // The server keeps the credit, or a client that begins anew after each strike would mine as fast as it likes.
	}
	K2_OnStoppedMining( Previous );
}

void AKRResourceMiner::ForceStopMining()
{
	mWantsToMine = false;
	mPressTime = 0.0;
	// Without an active node there is no stop event, so repeated calls are harmless to the
	// blueprint side.
	if( mActiveResourceNode )
	{
		ClearActiveResourceNode();
	}
}

void AKRResourceMiner::Client_ForceStopMining_Implementation() { ForceStopMining(); }

void AKRResourceMiner::StopMiningIfNotToggleBased()
{
	// After a short press mining is a toggle and goes on; only a long press ends here.
	if( mActiveResourceNode && IsPressLong() )
	{
		ForceStopMining();
	}
}

void AKRResourceMiner::Server_ClientStartedMining_Implementation( AKRResourceNode* resourceNode )
{
	// The client's node is only a preference: the overlap has to find it in reach.
	UpdatePendingResourceNode( resourceNode );
	mWantsToMine = IsEquipped(); // The server may have put the miner away in the meantime.
	// A delta of 0 starts mining at once without adding progress.
	UpdateActiveMining( 0.f );
	// The client is already mining by its own reckoning, so a refusal has to be sent back to it.
	if( !mActiveResourceNode )
	{
		mWantsToMine = false;
		Client_ForceStopMining();
	}
}

void AKRResourceMiner::HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent )
{
	Super::HandleDefaultEquipmentActionEvent( action, actionEvent );
	if( action != EDefaultEquipmentAction::PrimaryFire )
	{
		return;
	}
	if( actionEvent == EDefaultEquipmentActionEvent::Pressed )
	{
		// With a threshold of 0.5 s, a press at 10.0 released at 10.25 leaves the miner running
		// until the next press, while a release at 11.0 clears the wish. UpdateActiveMining then
		// does the actual stopping.
		mWantsToMine = !mWantsToMine;
		mPressTime = GetWorld()->GetTimeSeconds();
	}
	else if( IsPressLong() )
	{
		mWantsToMine = false;
		mPressTime = 0.0;
	}
}

void AKRResourceMiner::UnEquip()
{
	Super::UnEquip();
	mIsLeavingHands = false;
	// Tick does nothing for a miner that is not equipped, so the pending node has to be cleared
	// here and its change announced for the outline to go.
	if( AKRResourceNode* const Previous = mPendingResourceNode )
	{
		mPendingResourceNode = nullptr;
		OnPendingResourceNodeChanged( Previous );
	}
	ForceStopMining();
}

// ---------------------------------------------------------------------------------------------------------------------
// Mining by using a node

void AKRResourceMiner::Server_AttemptAutoEquipAndStartMining_Implementation( AKRResourceNode* resourceNode )
{
	AKRCharacterPlayer* const Character = FindMiningCharacter();
	if( !Character || !resourceNode )
	{
		return;
	}
	// Using the node that is already being mined turns mining off, once the last press is old
	// enough to count as long.
	if( resourceNode == mActiveResourceNode && IsPressLong() )
	{
		ForceStopMining();
		return;
	}
	UpdatePendingResourceNode( resourceNode );
	// Nothing is equipped unless the overlap confirms this very node; another node in reach will
	// not do.
	if( mPendingResourceNode != resourceNode )
	{
		return;
	}
	if( !IsEquipped() && mOverrideEquipment )
	{
		Character->SetOverrideEquipment( this );
	}
	else if( !IsEquipped() )
	{
		Character->GetEquipmentSlot( mEquipmentSlot )->SetActiveEquipment( this );
	}
	// Equipping may not have taken effect, and mining needs the miner in hand.
	if( !IsEquipped() )
	{
		return;
	}
	mWantsToMine = true;
	mPressTime = GetWorld()->GetTimeSeconds();
	UpdateActiveMining( 0.f );
	if( !mActiveResourceNode )
	{
		mWantsToMine = false;
	}
	else if( IsOwnerRemote() )
	{
		Client_StartServerGuidedMining( resourceNode );
	}
}

void AKRResourceMiner::Client_StartServerGuidedMining_Implementation( AKRResourceNode* resourceNode )
{
	UpdatePendingResourceNode( resourceNode );
	// The client mines the server's node only if its own trace hits it too.
	if( mPendingResourceNode && mPendingResourceNode == resourceNode )
	{
		mWantsToMine = true;
		mPressTime = GetWorld()->GetTimeSeconds();
		UpdateActiveMining( 0.f );
	}
	// Dropping the wish keeps a later tick from starting on whatever node the player looks at
	// next.
	if( !mActiveResourceNode )
	{
		mWantsToMine = false;
		mPressTime = 0.0;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Cycles and rewards

void AKRResourceMiner::LocalCompleteMiningCycle()
{
	if( !mActiveResourceNode || mIsCycleCredited || !IsLocalInstigator() )
	{
		return;
	}
	// A client sets the flag before reporting, so that one cycle sends one report. On the server
	// the next call runs at once and would take a flag set here for an early report and stop
	// mining.
	mIsCycleCredited = !HasAuthority(); // The server's own player leaves it to the next call.
	Server_MiningCycleCompleted();
	K2_OnMiningCycleCompleted();
}

void AKRResourceMiner::Server_MiningCycleCompleted_Implementation()
{
	if( !mActiveResourceNode )
	{
		mWantsToMine = false;
		Client_ForceStopMining();
		return;
	}
	if( mIsCycleCredited )
	{
		ForceStopMining(); // The report has come before the cycle can have ended.
		return;
	}
	Multicast_MiningCycleCompleted();
	Server_GiveMiningRewards();
	// Set after the rewards, because a stop forced there by a full inventory clears the credit of
	// the server's own player.
	mIsCycleCredited = true;
	mRewardTime = GetWorld()->GetTimeSeconds();
}

void AKRResourceMiner::Multicast_MiningCycleCompleted_Implementation()
{
	// The local player has already had this event from LocalCompleteMiningCycle.
	if( !IsLocalInstigator() )
	{
		K2_OnMiningCycleCompleted();
	}
}

void AKRResourceMiner::Server_GiveMiningRewards_Implementation()
{
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character )
	{
		return;
	}
	const FInventoryStack Stack( mActiveResourceNode->GetNumResourcesPerExtract(), mActiveResourceNode->GetResourceClass() );
	mActiveResourceNode->ExtractResourceAndGiveToPlayer( Character, Stack.NumItems );
	// Tested after the extraction, so it asks whether another stack of the same size would fit.
	// With 2 items per extract, mining stops when there is no room for 2 more.
	if( !Character->GetInventory()->HasEnoughSpaceForStack( Stack ) )
	{
		ForceStopMining();
	}
}
