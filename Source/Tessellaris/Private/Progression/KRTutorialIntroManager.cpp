/*
 * Leads players through the intro sequence and the onboarding steps that follow, up to the last
 * level of the trading post. On the server, BeginPlay subscribes to purchases, finished buildings,
 * pickups and finished messages, and each handler completes the step whose condition it
 * recognises. AddPlayer spawns the starting pod when the intro still has to play, and OnIntroDone
 * closes the sequence however it ended. Hub upgrades pair a schematic, a done flag and a step for
 * each level. Clients receive the main state by replication and pass a changed level on to the
 * building.
 */
#include "Progression/KRTutorialIntroManager.h"

#include "Buildables/KRBuildableTradingPost.h"
#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "KRGameplayEventTags.h"
#include "KRGameplayTags.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRStorySubsystem.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Save/KRSaveSession.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTutorialIntroManager )

AKRTutorialIntroManager::AKRTutorialIntroManager()
{
	PrimaryActorTick.bCanEverTick = true;
	// On a dedicated server, nothing else has registered the tags of the steps when the first player arrives.
	FKRGameplayTags::InitializeNativeTags();
}

AKRTutorialIntroManager* AKRTutorialIntroManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mTutorialIntroManager ); }

AKRTutorialIntroManager* AKRTutorialIntroManager::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mTutorialIntroManager );
}

// A property of this class reaches clients only if it is registered here. The done flags of the
// hub upgrades are not, so code that runs on clients should go by mTradingPostLevel instead.
void AKRTutorialIntroManager::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTutorialIntroManager, mCurrentOnboardingStep );
	DOREPLIFETIME( AKRTutorialIntroManager, mStartingPod );
	DOREPLIFETIME( AKRTutorialIntroManager, mHasCompletedIntroTutorial );
	DOREPLIFETIME( AKRTutorialIntroManager, mHasCompletedIntroSequence );
	DOREPLIFETIME( AKRTutorialIntroManager, mTradingPostLevel );
	DOREPLIFETIME( AKRTutorialIntroManager, mTradingPost );
	DOREPLIFETIME( AKRTutorialIntroManager, mTradingPostBuilt );
}

void AKRTutorialIntroManager::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// The steps are cached here because this runs before BeginPlay, where events that complete
	// steps get bound.
	CacheOnboardingSteps();
}

void AKRTutorialIntroManager::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		BindProgressEvents();
	}
	// Clients close the sequence locally at once. They need their own test because
	// ShouldSkipOnboarding relies on the game mode, which exists only on the server.
	if( !HasAuthority() || ShouldSkipOnboarding() || mHasCompletedIntroSequence )
	{
		OnIntroDone();
	}
}

// Purchases, buildings and pickups are bound together or not at all, while the story subsystem is
// optional and bound separately.
void AKRTutorialIntroManager::BindProgressEvents()
{
	AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() );
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() );
	if( Buildables && Schematics && Statistics )
	{
		Schematics->PurchasedSchematicDelegate.AddUniqueDynamic( this, &AKRTutorialIntroManager::OnSchematicPurchased );
		Buildables->BuildableConstructedGlobalDelegate.AddUniqueDynamic( this, &AKRTutorialIntroManager::OnBuildingBuiltGlobal );
		// This is a native delegate bound without a uniqueness check, unlike the others, so
		// running this method twice would call the handler twice for each pickup.
		Statistics->mOnItemsPickedUpDelegate.AddUObject( this, &AKRTutorialIntroManager::OnItemPickuped );
	}
	if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() ) )
	{
		Story->mOnMessageFinishedForPlayerDelegate.AddUniqueDynamic( this, &AKRTutorialIntroManager::OnMessageFinishedPlayingForPlayer );
	}
}

void AKRTutorialIntroManager::Tick( float dt )
{
	constexpr uint8 MaxTickCount = 100;
	Super::Tick( dt );
	// The count stops at 100, so the uint8 cannot wrap round to 0 and make an old session look as
	// if it had just begun. OnRep_TradingPostLevel relies on that.
	if( mTickCount < MaxTickCount )
	{
		++mTickCount;
	}
}

void AKRTutorialIntroManager::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( !HasAuthority() )
	{
		return;
	}
	// Either flag proves that the last upgrade was reached, so a lower saved level is raised to
	// match before the step is restored.
	if( mTradingPostLevel < MaxTradingPostLevel && ( mHasCompletedIntroTutorial || mDidStep5Upgrade ) )
	{
		ApplyTradingPostLevel( MaxTradingPostLevel, false );
	}
	RestoreOnboardingStep();
}

// The player must not be null. Once onboarding is complete nothing is set up, and if the game mode
// skips it, the first player to arrive triggers the jump to the end.
void AKRTutorialIntroManager::AddPlayer( AKRCharacterPlayer* player )
{
	if( mHasCompletedIntroTutorial )
	{
		return;
	}
	if( ShouldSkipOnboarding() )
	{
		// The guard silences messages during the jump only and puts the previous value back when
		// this block is left.
		const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
		JumpToEndOfOnboarding();
		return;
	}

	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	const bool SkipIntro = HasAuthority() && GameState && GameState->IsTradingPostBuilt();
	// Only one pod is made: a second player finds mStartingPod set, and mDidDismantleDropPod stops
	// a new one after the first is gone. A trading post that already stands also rules out the
	// pod.
	if( !SkipIntro && !mStartingPod && !mDidDismantleDropPod && IsCurrentStep( FKRGameplayTags::OnboardingStep.PlanetFall ) )
	{
		SetupDropPod( player );
	}
	if( UKRInventoryComponentEquipment* const Arms = player->GetEquipmentSlot( EEquipmentSlot::ES_ARMS ) )
	{
		Arms->OnItemAddedDelegate.AddUniqueDynamic( this, &AKRTutorialIntroManager::OnPlayerAddedItemToArmSlot );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The intro sequence

void AKRTutorialIntroManager::SetupDropPod( AKRCharacterPlayer* forPlayer )
{
	// This comes first because a pod without a sequence ends the intro while it spawns.
	mHasDisabledAutosave = true;
	if( UKRSaveSession* const Session = UKRSaveSession::Get( GetWorld() ) )
	{
		Session->SetAutoSaveEnabled( false );
	}

	// A character without a valid start actor serves as its own reference point. The pod is placed
	// 10 units below that point.
	const AActor* const Start = IsValid( forPlayer->mPlayerStartActor ) ? forPlayer->mPlayerStartActor.Get() : forPlayer;
	const FTransform Transform( Start->GetActorRotation(), Start->GetActorLocation() - FVector( 0.0, 0.0, 10.0 ) );
	// Spawning is deferred so that mStartingPod is already set when the pod begins play inside
	// FinishSpawning and may call back into this manager.
	mStartingPod = mStartingPodClass
		? GetWorld()->SpawnActorDeferred<AKRStartingPod>( mStartingPodClass, Transform, forPlayer, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn )
		: nullptr;
	if( mStartingPod )
	{
		mStartingPod->FinishSpawning( Transform );
	}
	else
	{
		// Without a pod there is nothing to dismantle or play, so the intro ends at once. The flag
		// also keeps AddPlayer from trying again for the next player.
		mDidDismantleDropPod = true;
		OnIntroDone();
		CompleteOnboardingStepByTag( FKRGameplayTags::OnboardingStep.PlanetFall );
	}
}

// The guard makes repeated calls harmless, for instance when skipping ends the intro and the pod
// then reports its end as well.
void AKRTutorialIntroManager::IntroDone()
{
	if( HasAuthority() && !mHasCompletedIntroSequence )
	{
		OnIntroDone();
	}
}

// The state is written before the broadcasts, so listeners that read it back see the finished
// intro.
void AKRTutorialIntroManager::OnIntroDone()
{
	mHasCompletedIntroSequence = true;
	mCurrentTutorialStep = EIntroTutorialSteps::ITS_DONE;
	mOnIntroSequenceStateUpdated.Broadcast();
	mOnCurrentIntroStepUpdated.Broadcast();

	// Autosave is turned on again only if SetupDropPod turned it off. A call from BeginPlay leaves
	// the setting of the session alone.
	if( UKRSaveSession* const Session = mHasDisabledAutosave ? UKRSaveSession::Get( GetWorld() ) : nullptr )
	{
		Session->SetAutoSaveEnabled( true );
	}
	mHasDisabledAutosave = false;
}

void AKRTutorialIntroManager::SetCanSkipTutorialIntro( bool canSkip )
{
	mCanSkipTutorialIntro = canSkip;
	if( !canSkip )
	{
		CancelSkipIntroSequence(); // The player may still hold the key when the sequence ends by itself.
	}
	mOnIntroSequenceStateUpdated.Broadcast();
}

// The skip happens when the timer runs out, so releasing the key earlier has to call
// CancelSkipIntroSequence. Starting again restarts the full hold time, since the same handle is
// reused.
void AKRTutorialIntroManager::StartSkipIntroSequence()
{
	if( mCanSkipTutorialIntro )
	{
		mIsHoldingToSkipIntro = true;
		GetWorldTimerManager().SetTimer( mHoldToSkipTimerHandle, this, &AKRTutorialIntroManager::EndSkipIntroSequence, mHoldTimeToSkipIntro );
	}
}

void AKRTutorialIntroManager::CancelSkipIntroSequence()
{
	mIsHoldingToSkipIntro = false;
	GetWorldTimerManager().ClearTimer( mHoldToSkipTimerHandle );
}

// Runs when the key was held long enough. Skipping is disabled first, which also clears the hold,
// so that a listener of OnIntroSkipped cannot begin another one.
void AKRTutorialIntroManager::EndSkipIntroSequence()
{
	SetCanSkipTutorialIntro( false );
	OnIntroSkipped.Broadcast();
	if( IsValid( mStartingPod ) )
	{
		mStartingPod->RequestSkipIntroSequence();
	}
	IntroDone();
}

float AKRTutorialIntroManager::GetNormalizedProgressToSkip() const
{
	// The second test also prevents a division by zero below.
	if( !mIsHoldingToSkipIntro || mHoldTimeToSkipIntro <= 0.f )
	{
		return 0.f;
	}
	// With a hold time of 2 seconds and 0.5 seconds remaining this gives 1 - 0.25 = 0.75. The
	// timer manager reports -1 for a timer that no longer exists, which would give 1.5 and is
	// clamped to 1.
	return FMath::Clamp( 1.f - GetWorldTimerManager().GetTimerRemaining( mHoldToSkipTimerHandle ) / mHoldTimeToSkipIntro, 0.f, 1.f );
}

// ---------------------------------------------------------------------------------------------------------------------
// Completing, skipping and resetting the tutorial

void AKRTutorialIntroManager::CompleteTutorial()
{
	if( !HasAuthority() )
	{
		return;
	}
	mHasCompletedIntroTutorial = true;
	mOnTutorialCompleted.Broadcast();
	KRGameplayEventTags::DispatchForAllPlayers( GetWorld(), KRGameplayEventTags::OnBoardingCompleted );
}

// Clients have no game mode, so this is false there whatever the server has chosen.
bool AKRTutorialIntroManager::ShouldSkipOnboarding() const
{
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	return GameMode && GameMode->ShouldSkipOnboarding();
}

void AKRTutorialIntroManager::JumpToEndOfOnboarding()
{
	// Set before the level and the step change, so that OnSchematicPurchased already ignores
	// purchases from here on.
	mHasCompletedIntroTutorial = true;
	SetTradingPostLevel( MaxTradingPostLevel );
	SetCurrentOnboardingStep( FKRGameplayTags::OnboardingStep.OnboardingComplete );
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		SetInputGatesFromTutorialLevel( Cast<AKRPlayerController>( It->Get() ) );
	}
}

// The jump comes before the schematics are unlocked. Purchase events raised by the unlocking then
// find the tutorial completed and do not walk through the upgrades one by one.
void AKRTutorialIntroManager::SkipOnboarding()
{
	if( !HasAuthority() )
	{
		return;
	}
	SetAllHubUpgradesDone( true );
	JumpToEndOfOnboarding();
	if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() ) )
	{
		Schematics->UnlockAllSchematicsOfType( ESchematicType::EST_Tutorial, false );
	}
	mOnTutorialCompleted.Broadcast();
}

void AKRTutorialIntroManager::ResetHubTutorial()
{
	mHasCompletedIntroTutorial = false;
	SetAllHubUpgradesDone( false );
	ApplyTradingPostLevel( 0, false );
	// A trading post that was built stays built, so the player resumes at the first upgrade and is
	// not asked to build it again.
	SetCurrentOnboardingStep( mTradingPostBuilt ? FKRGameplayTags::OnboardingStep.HubUpgrade1 : FKRGameplayTags::OnboardingStep.BuildHub );
	if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() ) )
	{
		Schematics->ResetSchematicsOfType( ESchematicType::EST_Tutorial );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The level of the trading post

AKRTutorialIntroManager::FHubUpgrade AKRTutorialIntroManager::GetHubUpgrade( int32 level )
{
	const auto& Steps = FKRGameplayTags::OnboardingStep;
	const FHubUpgrade Upgrades[ MaxTradingPostLevel ] = {
		{ mStep1UpgradeSchematic, mDidStep1Upgrade, Steps.HubUpgrade1 },
		{ mStep1_5UpgradeSchematic, mDidStep1_5Upgrade, Steps.HubUpgrade2 },
		{ mStep2UpgradeSchematic, mDidStep2Upgrade, Steps.HubUpgrade3 },
		{ mStep3UpgradeSchematic, mDidStep3Upgrade, Steps.HubUpgrade4 },
		{ mStep4UpgradeSchematic, mDidStep4Upgrade, Steps.HubUpgrade5 },
		{ mStep5UpgradeSchematic, mDidStep5Upgrade, Steps.HubUpgrade6 },
	};
	return Upgrades[ level - 1 ];
}

void AKRTutorialIntroManager::SetAllHubUpgradesDone( bool isDone )
{
	for( int32 Level = 1; Level <= MaxTradingPostLevel; ++Level )
	{
		GetHubUpgrade( Level ).IsDone = isDone;
	}
}

void AKRTutorialIntroManager::OnSchematicPurchased( TSubclassOf<UKRSchematic> newSchematic )
{
	if( mHasCompletedIntroTutorial )
	{
		return;
	}
	for( int32 Level = 1; Level <= MaxTradingPostLevel; ++Level )
	{
		// The done flag makes each upgrade count once, so buying the same schematic again neither
		// changes the level nor completes the step twice.
		if( const FHubUpgrade Upgrade = GetHubUpgrade( Level ); !Upgrade.IsDone && Upgrade.Schematic == newSchematic )
		{
			Upgrade.IsDone = true;
			SetTradingPostLevel( Level );
			CompleteOnboardingStepByTag( Upgrade.Step );
		}
	}
}

// Build effects are suppressed if the level was already reached. Going from 2 to 3 shows them,
// while setting 6 again does not. The comparison has to happen before ApplyTradingPostLevel
// overwrites the old level.
void AKRTutorialIntroManager::SetTradingPostLevel( int32 level ) { ApplyTradingPostLevel( level, mTradingPostLevel >= level ); }

void AKRTutorialIntroManager::ApplyTradingPostLevel( int32 level, bool suppressBuildEffects )
{
	mTradingPostLevel = level;
	// The level is kept even when no trading post stands, so it can be set before there is a
	// building to notify.
	if( IsValid( mTradingPost ) )
	{
		mTradingPost->OnTradingPostUpgraded( level, suppressBuildEffects );
	}
}

void AKRTutorialIntroManager::OnRep_TradingPostLevel()
{
	// A level that arrives this early was reached before the player joined.
	constexpr uint8 NumTicksOfJoining = 20;
	// Replication has already written the new level, so this call mainly passes it on to the
	// building. Comparing old and new as SetTradingPostLevel does would always find them equal
	// here, hence the tick count.
	ApplyTradingPostLevel( mTradingPostLevel, mTickCount < NumTicksOfJoining );
}

// ---------------------------------------------------------------------------------------------------------------------
// What completes the other steps

void AKRTutorialIntroManager::OnBuildingBuiltGlobal( AKRBuildable* buildable )
{
	// The class has to match exactly, so a building derived from the trading post class does not
	// count.
	if( mTradingPostDescriptor && buildable->GetClass() == UKRBuildingDescriptor::GetBuildableClass( mTradingPostDescriptor ) )
	{
		// The pointer follows the latest trading post, whereas the step is completed only for the
		// first, because mTradingPostBuilt stays set.
		mTradingPost = Cast<AKRBuildableTradingPost>( buildable );
		if( !mTradingPostBuilt )
		{
			TradingPostWasBuilt();
		}
	}
}

void AKRTutorialIntroManager::TradingPostWasBuilt()
{
	mTradingPostBuilt = true;
	CompleteOnboardingStepByTag( FKRGameplayTags::OnboardingStep.BuildHub );
}

void AKRTutorialIntroManager::OnDismantleDropPod()
{
	mDidDismantleDropPod = true;
	CompleteOnboardingStepByTag( FKRGameplayTags::OnboardingStep.DismantleDropPod );
}

// The amount is the running total of this player and is not examined: picking up the ore at all is
// enough. The handler runs again for later pickups of it.
void AKRTutorialIntroManager::OnItemPickuped( AKRPlayerState* playerState, const FItemAmount& totalAmountPickuped )
{
	if( totalAmountPickuped.ItemClass == mIronOreDescriptor )
	{
		CompleteOnboardingStepByTag( FKRGameplayTags::OnboardingStep.PickupIronOre );
	}
}

void AKRTutorialIntroManager::OnPlayerAddedItemToArmSlot( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* targetInventory )
{
	if( itemClass == mStunSpearItemClass )
	{
		CompleteOnboardingStepByTag( FKRGameplayTags::OnboardingStep.EquipStunSpear );
	}
}

void AKRTutorialIntroManager::OnMessageFinishedPlayingForPlayer( AKRPlayerController* player, UKRMessage* message )
{
	if( message == mLandingOnboardingMessage )
	{
		CompleteOnboardingStepByTag( FKRGameplayTags::OnboardingStep.Landed );
	}
}

// Names the message whose end the current step waits for, or null if it waits for none. It has to
// agree with OnMessageFinishedPlayingForPlayer, which completes the Landed step for this same
// message.
UKRMessage* AKRTutorialIntroManager::GetAwaitedMessage() const
{
	return IsCurrentStep( FKRGameplayTags::OnboardingStep.Landed ) ? mLandingOnboardingMessage.Get() : nullptr;
}
