/*
 * Runs research on the server from payment to claim and replicates its state. A request made on a
 * client travels through the remote call object of its player controller and enters the same
 * method again on the server. A started research sits in mOngoingResearch with a timer, moves to
 * mCompletedResearch when its time is up and waits there until a player claims it. Saving stores
 * the time left instead of the end time, and loading starts the research again from that.
 */
#include "Progression/KRResearchManager.h"

#include "Algo/AllOf.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/ClassLists.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRResearchTree.h"
#include "Progression/KRSchematicManager.h"
#include "ServerTime.h"
#include "TimerManager.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResearchManager )

// ---------------------------------------------------------------------------------------------------------------------
// The requests of clients

void UKRResearchManagerRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRResearchManagerRemoteCallObject, mForceNetField_UKRResearchManagerRemoteCallObject );
}

AKRResearchManager* UKRResearchManagerRemoteCallObject::GetManagerFor( const AKRPlayerController* controller ) const
{
	// The controller is an argument sent by the client, so it has to be the one that owns this
	// object. Otherwise the result is null and the request is dropped, which keeps one player from
	// acting in the name of another.
	return controller == GetOwnerPlayerController() ? AKRResearchManager::Get( GetWorld() ) : nullptr;
}

void UKRResearchManagerRemoteCallObject::Server_InitiateResearch_Implementation(
	AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic, TSubclassOf<UKRResearchTree> initiatingResearchTree )
{
	if( AKRResearchManager* const Manager = GetManagerFor( controller ) )
	{
		Manager->InitiateResearch( controller, schematic, initiatingResearchTree );
	}
}

void UKRResearchManagerRemoteCallObject::Server_ClaimResearchResults_Implementation( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic )
{
	if( AKRResearchManager* const Manager = GetManagerFor( controller ) )
	{
		Manager->ClaimResearchResults( controller, schematic );
	}
}

void UKRResearchManagerRemoteCallObject::Server_RerollHardDriveRewards_Implementation( AKRPlayerController* controller, int32 hardDriveID )
{
	if( AKRResearchManager* const Manager = GetManagerFor( controller ) )
	{
		Manager->RerollHardDriveRewards( controller, hardDriveID );
	}
}

void UKRResearchManagerRemoteCallObject::Server_ClaimHardDrive_Implementation(
	AKRPlayerController* controller, int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematic> chosenSchematic )
{
	if( AKRResearchManager* const Manager = GetManagerFor( controller ) )
	{
		Manager->Internal_ClaimHardDrive( controller, hardDriveID, schematics, chosenSchematic );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting, saving and loading

AKRResearchManager* AKRResearchManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mResearchManager ); }

AKRResearchManager* AKRResearchManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mResearchManager );
}

void AKRResearchManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResearchManager, mAvailableResearchTrees );
	DOREPLIFETIME( AKRResearchManager, mUnlockedResearchTrees );
	DOREPLIFETIME( AKRResearchManager, mCompletedResearch );
	DOREPLIFETIME( AKRResearchManager, mOngoingResearch );
	DOREPLIFETIME( AKRResearchManager, mIsActivated );
	// Sent along with the first replication to a connection. Later changes do not reach a
	// connected client through this property.
	DOREPLIFETIME_CONDITION( AKRResearchManager, mUnclaimedHardDriveData, COND_InitialOnly );
	DOREPLIFETIME( AKRResearchManager, mCanRerollHardDrives );
}

void AKRResearchManager::PreInitializeComponents()
{
	Super::PreInitializeComponents();

	if( HasAuthority() )
	{
		PopulateResearchTreeList();
	}
	SetupActivation();
}

void AKRResearchManager::SetupActivation()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRBuildableSubsystem& buildables )
		{
			// Read once the subsystem is there, not when SetupActivation is called, so an
			// activation that happened in between counts.
			if( !mIsActivated )
			{
				buildables.BuildableConstructedGlobalDelegate.AddUniqueDynamic( this, &AKRResearchManager::OnBuildingBuiltGlobal );
			}
		} );
}

void AKRResearchManager::OnBuildingBuiltGlobal( AKRBuildable* buildable )
{
	// The class has to match exactly; a building derived from the station class does not activate
	// research.
	if( buildable && buildable->GetClass() == mResearchStationClass.Get() )
	{
		mIsActivated = true;
	}
}

void AKRResearchManager::BeginPlay()
{
	Super::BeginPlay();

	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( HasAuthority() && Schematics )
	{
		Schematics->PurchasedSchematicDelegate.AddUniqueDynamic( this, &AKRResearchManager::UpdateCanRerollHardDrive );
		// Purchases made before the binding sent no event to this manager, so the state is worked
		// out once here, with no schematic to name.
		UpdateCanRerollHardDrive( nullptr );
	}
}

void AKRResearchManager::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Emptied first, or the entries of an earlier save would be started again on load.
	mSavedOngoingResearch.Reset();
	for( const FResearchTime& Research : mOngoingResearch )
	{
		// In the saved entries the timestamp field holds the seconds left, because server time
		// does not carry over to the next session. A research due at 500 and saved at 380 stores
		// 120; loaded at server time 10, it is due at 130.
		mSavedOngoingResearch.Add( { FTimerHandle(), Research.ResearchData, GetTimeLeft( Research ) } );
	}
}

void AKRResearchManager::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Has to come before the loop: an entry without a schematic could not complete, since
	// FindOngoingResearch matches nothing for null, and it would stay in the ongoing list.
	RemoveMissingClasses();
	for( const FResearchTime& Saved : mSavedOngoingResearch )
	{
		// The field is the time left here, as PreSaveGame wrote it. If it is zero or less, the
		// research completes at once. No start event is sent for resumed research.
		RunResearch( Saved.ResearchData, Saved.ResearchCompleteTimestamp );
	}
	UpdateUnlockedResearchTrees();
}

void AKRResearchManager::RemoveMissingClasses()
{
	KRClassLists::WarnOfMissing(
		mCompletedResearch.RemoveAllSwap( []( const FResearchData& research ) { return !research.Schematic; } ), TEXT( "mCompletedResearch" ) );
	KRClassLists::WarnOfMissing( mSavedOngoingResearch.RemoveAllSwap( []( const FResearchTime& research ) { return !research.ResearchData.Schematic; } ),
		TEXT( "mSavedOngoingResearch" ) );
	KRClassLists::WarnOfMissing(
		mUnlockedResearchTrees.RemoveAllSwap( []( TSubclassOf<UKRResearchTree> tree ) { return !tree; } ), TEXT( "mUnlockedResearchTrees" ) );

	// A missing reward is taken out of its offer while the research or hard drive that holds it
	// stays. The three lists are counted together for a single warning.
	int32 NumMissingOffers = 0;
	for( FResearchData& Research : mCompletedResearch )
	{
		NumMissingOffers += KRClassLists::RemoveMissing( Research.PendingRewards );
	}
	for( FResearchTime& Research : mSavedOngoingResearch )
	{
		NumMissingOffers += KRClassLists::RemoveMissing( Research.ResearchData.PendingRewards );
	}
	for( FHardDriveData& Data : mUnclaimedHardDriveData )
	{
		NumMissingOffers += KRClassLists::RemoveMissing( Data.PendingRewards );
	}
	KRClassLists::WarnOfMissing( NumMissingOffers, TEXT( "PendingRewards" ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Starting research

void AKRResearchManager::InitiateResearch(
	AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic, TSubclassOf<UKRResearchTree> initiatingResearchTree )
{
	if( !controller || !schematic )
	{
		return;
	}
	// A client passes the request on and stops. The checks and the payment happen when the server
	// runs this method.
	if( !HasAuthority() )
	{
		if( UKRResearchManagerRemoteCallObject* const RemoteCalls = controller->GetRemoteCallObjectOfClass<UKRResearchManagerRemoteCallObject>() )
		{
			RemoteCalls->Server_InitiateResearch( controller, schematic, initiatingResearchTree );
		}
		return;
	}
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( controller->GetPawn() );
	// The order matters: paying takes the items away, so it comes after every check.
	// CanPlayerInitiate has already ruled out a running research of the same schematic, the case
	// in which StartResearch would return without starting what was paid for.
	if( Character && CanPlayerInitiate( controller, schematic ) && PayForResearch( Character->GetInventory(), schematic ) )
	{
		StartResearch( controller, schematic, initiatingResearchTree );
	}
}

bool AKRResearchManager::CanPlayerInitiate( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic ) const
{
	if( !CanResearchBeInitiated( schematic ) || FindOngoingResearch( schematic ) )
	{
		return false;
	}
	const ESchematicType Type = UKRSchematic::GetType( schematic );
	// Besides research schematics only hard drives can be started. They skip the tests below, so
	// having been purchased or completed before does not stop a hard drive here.
	if( Type != ESchematicType::EST_Research )
	{
		return Type == ESchematicType::EST_HardDrive;
	}
	const AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	// A result that still waits to be claimed counts as complete, so the same schematic cannot be
	// paid for twice.
	return Schematics && !Schematics->IsSchematicPurchased( schematic, controller ) && !IsResearchComplete( schematic )
		&& Schematics->WouldGrantSchematic( schematic, controller->GetPawn<AKRCharacterPlayer>() );
}

bool AKRResearchManager::CanResearchBeInitiated( TSubclassOf<UKRSchematic> schematic ) const
{
	if( !schematic )
	{
		return false;
	}
	if( UKRSchematic::GetType( schematic ) == ESchematicType::EST_HardDrive )
	{
		// Hard drives depend on this flag alone and can run beside other research.
		return mCanRerollHardDrives;
	}
	// Nobody can claim a result out of its season, so other research does not wait for that.
	const auto CanBeClaimed = [ this ]( const FResearchData& research ) { return IsInSeason( research.Schematic ); };
	// Unless several may run at once, new research needs an empty ongoing list and no claimable
	// result waiting.
	return mCanConductMultipleResearch || ( mOngoingResearch.IsEmpty() && !mCompletedResearch.ContainsByPredicate( CanBeClaimed ) );
}

bool AKRResearchManager::IsInSeason( TSubclassOf<UKRSchematic> schematic ) const
{
	return AKREventSubsystem::IsInSeason( this, UKRSchematic::GetRelevantEvents( schematic ) );
}

bool AKRResearchManager::CanAffordResearch( UKRInventoryComponent* playerInventory, TSubclassOf<UKRSchematic> schematic ) const
{
	const auto IsHeld = [ playerInventory ]( const FItemAmount& cost ) { return playerInventory->HasItems( cost.ItemClass, cost.Amount ); };
	// The inventory is tested before AllOf runs, because IsHeld uses it without a check. A
	// schematic without a cost is affordable with any inventory.
	return playerInventory && schematic && Algo::AllOf( UKRSchematic::GetCost( schematic ), IsHeld );
}

bool AKRResearchManager::PayForResearch( UKRInventoryComponent* playerInventory, TSubclassOf<UKRSchematic> schematic ) const
{
	// The whole cost is checked before the first item is removed, so a failed payment takes
	// nothing.
	if( !CanAffordResearch( playerInventory, schematic ) )
	{
		return false;
	}
	for( const FItemAmount& Cost : UKRSchematic::GetCost( schematic ) )
	{
		playerInventory->Remove( Cost.ItemClass, Cost.Amount );
	}
	return true;
}

void AKRResearchManager::StartResearch(
	AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic, TSubclassOf<UKRResearchTree> initiatingResearchTree )
{
	if( !HasAuthority() || !schematic || FindOngoingResearch( schematic ) )
	{
		return;
	}
	FResearchData Research;
	Research.Schematic = schematic;
	Research.InitiatingResearchTree = initiatingResearchTree.Get();
	// Done before RunResearch, which copies the data into the list; a later change to this local
	// would not reach the entry.
	GeneratePendingReward( controller, Research );

	// False means that the research took no time and has already completed, with its own
	// notifications. A start event sent now would follow the completion, and a research machine
	// would go on showing the item.
	if( RunResearch( Research, UKRSchematic::GetTimeToComplete( schematic ) ) )
	{
		OnRep_OngoingResearch();
		ResearchStartedDelegate.Broadcast( schematic );
	}
}

bool AKRResearchManager::RunResearch( const FResearchData& researchData, float seconds )
{
	// SetTimer does not fire for a rate of zero or less, so research without a duration is
	// completed directly instead.
	const bool TakesTime = seconds > 0.f;
	// The new entry may move the array in memory, so researchData must not refer to an element of
	// mOngoingResearch.
	FResearchTime& Research = mOngoingResearch.AddDefaulted_GetRef();
	Research.ResearchData = researchData;
	Research.ResearchCompleteTimestamp = static_cast<float>( GetServerTimeOf( GetWorld() ) + ( TakesTime ? seconds : 0.f ) );
	if( TakesTime )
	{
		GetWorldTimerManager().SetTimer(
			Research.TimerHandle, FTimerDelegate::CreateUObject( this, &AKRResearchManager::OnResearchTimerComplete, researchData.Schematic ), seconds, false );
	}
	else
	{
		// Removes the entry again, so the Research reference is no longer valid after this call.
		OnResearchTimerComplete( researchData.Schematic );
	}
	return TakesTime;
}

// Also called directly on the server, where replication does not trigger it, so that both sides
// send the state event.
void AKRResearchManager::OnRep_OngoingResearch() { ResearchStateChangedDelegate.Broadcast( GetCurrentResearchState() ); }

// ---------------------------------------------------------------------------------------------------------------------
// Completing and claiming research

void AKRResearchManager::OnResearchTimerComplete( TSubclassOf<UKRSchematic> schematic )
{
	const FResearchTime* const Ongoing = FindOngoingResearch( schematic );
	if( !HasAuthority() || !Ongoing )
	{
		return;
	}
	// A copy, because Ongoing points into the array from which the entry is removed below.
	FResearchTime Completed = *Ongoing;
	// The timer of a research that is completed early would otherwise cut short the next research of the same schematic.
	GetWorldTimerManager().ClearTimer( Completed.TimerHandle );
	mCompletedResearch.Add( Completed.ResearchData );
	mOngoingResearch.RemoveAll( [ schematic ]( const FResearchTime& research ) { return research.ResearchData.Schematic == schematic; } );

	// Both lists are up to date before anyone is told, so a listener that queries the manager
	// finds the research completed and no longer running.
	OnRep_OngoingResearch();
	Multicast_ResearchCompleted( schematic );
	ReportFinishedTrees( Completed.ResearchData );
}

// The multicast lets the server and the clients each fire their own delegate. Listeners that
// change replicated state therefore have to check for authority, as UKRResearchMachine does.
void AKRResearchManager::Multicast_ResearchCompleted_Implementation( TSubclassOf<UKRSchematic> research ) { ResearchCompletedDelegate.Broadcast( research ); }

void AKRResearchManager::ClaimResearchResults( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic )
{
	if( !controller || !schematic )
	{
		return;
	}
	if( !HasAuthority() )
	{
		if( UKRResearchManagerRemoteCallObject* const RemoteCalls = controller->GetRemoteCallObjectOfClass<UKRResearchManagerRemoteCallObject>() )
		{
			RemoteCalls->Server_ClaimResearchResults( controller, schematic );
		}
		return;
	}
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( controller->GetPawn() );
	// A result out of its season stays in the completed list and can be claimed when the season
	// returns.
	if( !Schematics || !Character || !IsResearchComplete( schematic ) || !IsInSeason( schematic ) )
	{
		return;
	}

	if( UKRSchematic::GetType( schematic ) == ESchematicType::EST_HardDrive )
	{
		ProcessCompletedHardDriveResearch();
	}
	else
	{
		mCompletedResearch.RemoveAllSwap( [ schematic ]( const FResearchData& research ) { return research.Schematic == schematic; } );
	}
	// The research is removed even if its schematic can no longer be granted, because it would keep all other research from starting.
	if( !Schematics->IsSchematicPurchased( schematic ) && Schematics->WouldGrantSchematic( schematic, Character ) )
	{
		Schematics->GiveAccessToSchematic( schematic, Character );
		// Sent only when the schematic is granted; clearing a result that was already purchased
		// raises no claim event.
		NetMulticast_OnResearchResultClaimed( schematic );
	}
}

void AKRResearchManager::NetMulticast_OnResearchResultClaimed_Implementation( TSubclassOf<UKRSchematic> schematic )
{
	ResearchResultsClaimedDelegate.Broadcast( schematic );
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

const FResearchTime* AKRResearchManager::FindOngoingResearch( TSubclassOf<UKRSchematic> schematic ) const
{
	// A null schematic matches nothing. The returned pointer goes into the array, so it is valid
	// only until entries are added or removed.
	return mOngoingResearch.FindByPredicate(
		[ schematic ]( const FResearchTime& research ) { return schematic && research.ResearchData.Schematic == schematic; } );
}

const FResearchData* AKRResearchManager::FindCompletedResearch( TSubclassOf<UKRSchematic> schematic ) const
{
	return mCompletedResearch.FindByPredicate( [ schematic ]( const FResearchData& research ) { return schematic && research.Schematic == schematic; } );
}

float AKRResearchManager::GetTimeLeft( const FResearchTime& research ) const
{
	// Measured against server time, so a client can work it out from the replicated timestamp. It
	// turns negative when the end has passed but the entry is still in the list.
	return static_cast<float>( research.ResearchCompleteTimestamp - GetServerTimeOf( GetWorld() ) );
}

// Relies on the -1 that stands for no entry. Research past its end also gives false, although
// FindOngoingResearch still finds it until it is completed.
bool AKRResearchManager::IsResearchBeingConducted( TSubclassOf<UKRSchematic> schematic ) const { return GetOngoingResearchTimeLeft( schematic ) >= 0.f; }

EResearchState AKRResearchManager::GetCurrentResearchState() const
{
	return IsAnyResearchBeingConducted() ? EResearchState::ERS_Researching : EResearchState::ERS_NotResearching;
}

TSubclassOf<UKRSchematic> AKRResearchManager::GetResearchBeingConducted() const
{
	// Returns the first entry that still has time left; with several running at once, the others
	// are not reported.
	const FResearchTime* const Research = mOngoingResearch.FindByPredicate(
		[ this ]( const FResearchTime& research ) { return GetTimeLeft( research ) >= 0.f; } );
	return Research ? Research->ResearchData.Schematic : nullptr;
}

float AKRResearchManager::GetOngoingResearchTimeLeft( TSubclassOf<UKRSchematic> schematic ) const
{
	const FResearchTime* const Research = FindOngoingResearch( schematic );
	// Any negative result means that nothing is left to wait for: -1 for no entry, or for example
	// -0.5 for one that is half a second overdue.
	return Research ? GetTimeLeft( *Research ) : -1.f;
}

void AKRResearchManager::GetAllCompletedResearch( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	for( const FResearchData& Research : mCompletedResearch )
	{
		out_schematics.Add( Research.Schematic );
	}
}

void AKRResearchManager::GetPendingRewards( TSubclassOf<UKRSchematic> schematic, TArray<TSubclassOf<UKRSchematic>>& out_rewards ) const
{
	// Looks at completed research only, so nothing is added while the schematic is still being
	// researched.
	if( const FResearchData* const Research = FindCompletedResearch( schematic ) )
	{
		out_rewards.Append( Research->PendingRewards );
	}
}

TSubclassOf<UKRResearchTree> AKRResearchManager::GetInitiatingResearchTree( TSubclassOf<UKRSchematic> schematic ) const
{
	const FResearchTime* const Ongoing = FindOngoingResearch( schematic );
	// A running research takes precedence over a completed one of the same schematic, which can
	// exist side by side for hard drives.
	const FResearchData* const Research = Ongoing ? &Ongoing->ResearchData : FindCompletedResearch( schematic );
	return Research ? Research->InitiatingResearchTree : nullptr;
}
