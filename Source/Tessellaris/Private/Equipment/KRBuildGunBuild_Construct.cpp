/*
 * Carries a placement from the player's request to the finished building. SendConstructRequest
 * packs the hologram into a message, spawns a pending hologram under the construction ID and calls
 * the server. There TakeConstructMessage brings the server's hologram into line with the message
 * and validates it, and InternalConstructHologram builds, takes the price and replaces an upgraded
 * building. Client calls then report the result, a refusal removing the pending hologram by its
 * ID. Gameplay events go out last, for a large blueprint not before its buildings are placed.
 */
#include "Equipment/KRBuildGunBuild.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableSparseDataObject.h"
#include "Buildables/KRDismantleInterface.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SplineComponent.h"
#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGunTargets.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "HAL/IConsoleManager.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGameplayEventTags.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "TimerManager.h"
#include "UObject/StrongObjectPtr.h"

// The value is in seconds and holds back the request on the client that sends it. A machine with
// authority ignores it.
static TAutoConsoleVariable<float> CVarDebugPendingConstruction( TEXT( "KRBuildGunBuild.DebugPendingConstruction" ), 0.f,
	TEXT(
		"When set to a value above zero, allows delaying the construction of the hologram on the server side to be able to verify the state of the pending construction hologram." ),
	ECVF_Cheat );

namespace
{
	/** Returns whether the actor, which a client has named, may be refunded and dismantled. */
	bool CanBeReplacedByUpgrade( const AActor& actor )
	{
		// The interface test has to precede Execute_CanDismantle, which asserts on an object that
		// does not implement the interface.
		return !KRBuildGunTargets::IsGone( actor ) && actor.HasActorBegunPlay() && KRBuildGunTargets::HasDismantleInterface( actor )
			&& IKRDismantleInterface::Execute_CanDismantle( &actor );
	}

	/** Returns a box that holds all that a hologram would build, except for wires, which need no room. */
	FBox GetBuildingArea( const AKRHologram& hologram )
	{
		if( const AKRBlueprintHologram* const Blueprint = Cast<AKRBlueprintHologram>( &hologram ) )
		{
			constexpr double Tolerance = 10.0; // Players place one blueprint right beside the other.
			// The negative expansion pulls each side in by 10. Of two blueprints that touch at X =
			// 800, one area ends at 790 and the other starts at 810, so they do not count as
			// overlapping.
			return Blueprint->GetBlueprintBounds().TransformBy( hologram.GetActorTransform() ).ExpandBy( -Tolerance );
		}
		constexpr double MaxLength = 10000.0; // that of a railroad track
		// BuildAABB takes half the size, so the box reaches 10000 from the hologram in each
		// direction, whichever way a track runs.
		return FBox::BuildAABB( hologram.GetActorLocation(), FVector( MaxLength ) );
	}

	/** Takes the price of the customization that a building has passed on to its replacement out of its refund. The replacement refunds it later. */
	void WithholdInheritedCustomization( TArray<FInventoryStack>& refund, AKRBuildable& replaced, AKRBuildable& replacement )
	{
		const FFactoryCustomizationData Old = replaced.GetCustomizationData_Native();
		const FFactoryCustomizationData New = replacement.GetCustomizationData_Native();
		FFactoryCustomizationData Inherited;
		// Only a descriptor that both buildings share counts as inherited. One that differs is
		// left null, so that its price stays in the refund.
		Inherited.SwatchDesc = Old.SwatchDesc == New.SwatchDesc ? Old.SwatchDesc : nullptr;
		Inherited.PatternDesc = Old.PatternDesc == New.PatternDesc ? Old.PatternDesc : nullptr;
		Inherited.SkinDesc = Old.SkinDesc == New.SkinDesc ? Old.SkinDesc : nullptr;

		for( FInventoryStack Price : FFactoryCustomizationData::GetCustomizationRefunds( replaced.GetWorld(), Inherited, nullptr, nullptr ) )
		{
			for( FInventoryStack& Stack : refund )
			{
				// Takes no more than the stack holds, so no stack goes below zero. For a price of
				// 5 and stacks of 3 and 10, the first gives 3 and the second 2, which leaves 0 and
				// 8.
				const int32 Num = Stack.Item.ItemClass == Price.Item.ItemClass ? FMath::Min( Stack.NumItems, Price.NumItems ) : 0;
				Stack.NumItems -= Num;
				Price.NumItems -= Num;
			}
		}
		// Stacks that were used up must not be handed out as empty ones.
		refund.RemoveAll( []( const FInventoryStack& stack ) { return !stack.HasItems(); } );
	}

	int32 CountBuiltFoundations( const TArray<AActor*>& actors )
	{
		return actors.FilterByPredicate( []( const AActor* actor ) { return Cast<AKRBuildableFoundation>( actor ) != nullptr; } ).Num();
	}

	/** Adds up the spline lengths of the actors of a class, each rounded to whole metres. */
	template<class T> int32 SumBuiltMetres( const TArray<AActor*>& actors )
	{
		int32 Metres = 0;
		for( const AActor* const Actor : actors )
		{
			if( const IKRSplineBuildableInterface* const Building = Cast<IKRSplineBuildableInterface>( Cast<T>( Actor ) ) )
			{
				// Spline lengths are in centimetres. Rounding each actor by itself means that two
				// belts of 140 count as 1 + 1 = 2 metres, although together they come nearer to 3,
				// and one under half a metre counts as 0.
				Metres += FMath::RoundToInt32( Building->GetSplineComponent()->GetSplineLength() / 100.f );
			}
		}
		return Metres;
	}
}

// On the server a remote player's controller has its own connection. On a client it has none, and
// the driver's connection to the server is used instead. The host's own controller has neither, so
// the result is null.
UPackageMap* UKRBuildGunStateBuild::FindPackageMapForPlayerController( const APlayerController* playerController )
{
	if( !playerController )
	{
		return nullptr;
	}
	const UNetConnection* Connection = playerController->GetNetConnection();
	if( const UNetDriver* const Driver = Connection ? nullptr : playerController->GetNetDriver() )
	{
		Connection = Driver->ServerConnection;
	}
	return Connection ? Connection->PackageMap : nullptr;
}

// --- The request ---

FConstructHologramMessage UKRBuildGunStateBuild::MakeConstructMessage() const
{
	AKRBuildableSubsystem* const BuildableSubsystem = AKRBuildableSubsystem::Get( GetWorld() );
	check( BuildableSubsystem );

	FConstructHologramMessage Message;
	Message.ConstructionID = BuildableSubsystem->GetNewNetConstructionID();
	Message.Recipe = mActiveRecipe;

	// A temporary exists only on this machine, so the message names its lightweight.
	if( const AKRBuildable* const Building = Cast<AKRBuildable>( GetUpgradedActor() ); Building && Building->GetIsLightweightTemporary() )
	{
		Message.LightweightUpgradeClass = Building->GetClass();
		Message.LightweightUpgradeRuntimeIndex = Building->GetLightweightRuntimeIndex();
	}
	else
	{
		Message.UpgradeActor = GetUpgradedActor();
	}

	// With authority, the hologram that the player has placed is the very one that will be built,
	// so there is nothing to serialize. TakeConstructMessage skips the reading in the same way.
	if( !HasAuthority() )
	{
		mHologram->WriteConstructMessage( Message, FindPackageMapForPlayerController( GetPlayerController() ) );
	}
	return Message;
}

FNetConstructionID UKRBuildGunStateBuild::SendConstructRequest()
{
	const FConstructHologramMessage Message = MakeConstructMessage();
	const FNetConstructionID ID = Message.ConstructionID;
	// The pending hologram has to exist before the server is called. On a host that call runs at
	// once, and a refusal within it removes the hologram by this ID.
	AKRBuildableSubsystem::Get( GetWorld() )->SpawnPendingConstructionHologram( ID, mHologram, GetBuildGun() );

	const float Delay = HasAuthority() ? 0.f : CVarDebugPendingConstruction.GetValueOnGameThread();
	if( Delay > 0.f )
	{
		// A timer keeps no object from being garbage collected, and the building to replace may be destroyed before it fires.
		const auto Send = [ this, ID, Message, Recipe = TStrongObjectPtr<UClass>( Message.Recipe.Get() ),
							  LightweightClass = TStrongObjectPtr<UClass>( Message.LightweightUpgradeClass.Get() ),
							  Target = TWeakObjectPtr<AActor>( Message.UpgradeActor ) ]
		{
			// The captured message is const and its pointer to the target may dangle by now. The
			// copy takes the weak pointer's value, which is null if the target was destroyed.
			FConstructHologramMessage Current = Message;
			Current.UpgradeActor = Target.Get();
			OnDelayedConstructHologram( ID, Current );
		};
		FTimerHandle Timer;
		// The weak lambda does not run if this state is destroyed before the timer fires.
		GetWorld()->GetTimerManager().SetTimer( Timer, FTimerDelegate::CreateWeakLambda( this, Send ), Delay, false );
	}
	else
	{
		Server_ConstructHologram( ID, Message );
	}
	return ID;
}

// --- The server's check ---

void UKRBuildGunStateBuild::Server_ConstructHologram_Implementation( FNetConstructionID clientNetConstructID, FConstructHologramMessage data )
{
	if( !HasAuthority() )
	{
		return;
	}

	data.ConstructionID = clientNetConstructID;
	// Has to be read before the message is taken and the hologram built, since either may end the
	// state.
	const bool WasActive = IsActive();
	const EConstructMessageResult Result = TakeConstructMessage( MoveTemp( data ) );
	if( Result == EConstructMessageResult::Malformed )
	{
		DisconnectForMalformedMessage();
	}
	else if( Result == EConstructMessageResult::Unusable )
	{
		// There may be no hologram at this point, so LogDisqualifiers, which reads it, must not be
		// called here.
		Client_OnBuildableFailedConstruction( clientNetConstructID );
	}
	else if( !mHologram->CanConstruct() || !InternalConstructHologram( clientNetConstructID ) )
	{
		LogDisqualifiers();
		Client_OnBuildableFailedConstruction( clientNetConstructID );
		// Set for a remote player only, and cleared when his next request is taken.
		mIsPlacementRefused = !IsLocallyControlled();
	}

	// The state may have ended before the request arrived, or while its hologram was built. No EndState would then remove the hologram.
	if( !IsActive() && ( WasActive || GetPlayerCharacter() ) )
	{
		StopPlacing();
	}
}

// Makes the server's hologram match the request and checks it. Malformed means that the message
// could not be read and costs the player his connection; Unusable means that there is no living
// player, package map or hologram to work with. Validated says only that the checks have run:
// their outcome lies in the hologram's disqualifiers, which the caller reads through CanConstruct.
EConstructMessageResult UKRBuildGunStateBuild::TakeConstructMessage( FConstructHologramMessage message )
{
	UPackageMap* const PackageMap = FindPackageMapForPlayerController( GetPlayerController() );
	const bool IsHost = IsLocallyControlled();
	if( !HasLivingPlayer() || !( IsHost || PackageMap ) )
	{
		return EConstructMessageResult::Unusable;
	}

	mIsPlacementRefused = false;
	mActiveRecipe = message.Recipe;
	// A hologram of the same recipe is kept and overwritten by the message. Any other recipe needs
	// a new one, as the message is read by the hologram itself.
	if( !GetHologram() || mHologram->GetRecipe() != mActiveRecipe )
	{
		RemoveHologram();
		SpawnHologram();
	}
	if( !GetHologram() )
	{
		return EConstructMessageResult::Unusable;
	}

	// Comes before the message is read, so that UpgradeActor already names the temporary when the
	// target is compared below.
	ResolveLightweightUpgradeTarget( message );
	// Clears what an earlier check has left behind. It has to stay above the target check, or it
	// would wipe out the disqualifier added there.
	mHologram->ResetConstructDisqualifiers();

	// The host's hologram is the one that he has placed.
	if( !IsHost && !mHologram->ReadConstructMessage( message, PackageMap ) )
	{
		return EConstructMessageResult::Malformed;
	}

	AActor* const Target = message.UpgradeActor;
	// The client's word is not enough: the hologram must itself have arrived at the same target.
	// If the message names one building and the hologram replaces another, the target is dropped
	// and the placement disqualified, so that nothing is built without the replacement the player
	// asked for.
	const bool IsTargetAccepted = !Target || ( CanBeReplacedByUpgrade( *Target ) && mHologram->GetUpgradedActor() == Target );
	SetUpgradedActor( IsTargetAccepted ? Target : nullptr );
	if( !IsTargetAccepted )
	{
		mHologram->AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}

	// A blueprint that is being placed leaves no room for another building, but its own cannot be hit yet.
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->FinishPlacements( GetBuildingArea( *mHologram ) );
	}
	mHologram->ValidatePlacementAndCost( GetPlayerInventory() );
	return EConstructMessageResult::Validated;
}

void UKRBuildGunStateBuild::ResolveLightweightUpgradeTarget( FConstructHologramMessage& message ) const
{
	AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() );
	// The index comes from the client, and the lightweight may have gone since. It is looked up
	// before an instance is made from it, and without a match the message stays as it was.
	if( !Lightweights || !message.LightweightUpgradeClass
		|| !Lightweights->FindValidLightweight( message.LightweightUpgradeClass, message.LightweightUpgradeRuntimeIndex ) )
	{
		return;
	}

	FLightweightBuildableInstanceRef Instance;
	Instance.Initialize( Lightweights, message.LightweightUpgradeClass, message.LightweightUpgradeRuntimeIndex );
	if( AKRBuildable* const Temporary = Instance.SpawnTemporaryBuildable() )
	{
		message.UpgradeActor = Temporary;
	}
}

void UKRBuildGunStateBuild::DisconnectForMalformedMessage()
{
	// Logged before the hologram is removed, because the text names it.
	UE_LOG( LogGame, Error, TEXT( "Disconnecting player %s as Hologram %s failed to deserialize construction message" ), *GetPlayerCharacter()->GetFullName(),
		*mHologram->GetFullName() );
	RemoveHologram();
	if( UNetConnection* const Connection = GetPlayerController()->GetNetConnection() )
	{
		Connection->Close( UE::Net::FNetCloseResult( ENetCloseResult::CorruptData, TEXT( "Hologram failed to deserialize constrction message" ) ) );
	}
}

void UKRBuildGunStateBuild::LogDisqualifiers() const
{
	const int32 NetMode = GetBuildGun()->GetNetMode();
	TArray<TSubclassOf<UKRConstructDisqualifier>> Disqualifiers;
	mHologram->GetConstructDisqualifiers( Disqualifiers );
	for( const UClass* const Disqualifier : Disqualifiers )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "(%d) %s failed to construct due to UKRConstructDisqualifier: %s" ), NetMode, *mHologram->GetName(),
			*GetNameSafe( Disqualifier ) );
	}
	// Written even if the list is empty, as it can be when the hologram passed its checks but
	// Construct returned no actor.
	UE_LOG( LogBuildGun, Warning, TEXT( "(%d) %s::Server_ConstructHologram, failed to construct hologram from construction call." ), NetMode,
		*mHologram->GetName() );
}

// --- The construction ---

bool UKRBuildGunStateBuild::InternalConstructHologram( FNetConstructionID netConstructionID )
{
	// A tube takes in a builder who stands at its mouth, and he puts the gun away.
	const TGuardValue<bool> Constructing( mIsConstructing, true );

	// The cost is the one that was validated, whatever building does to the hologram.
	const TArray<FItemAmount> Cost = GetHologramCost();
	UKRInventoryComponent* const Inventory = GetPlayerInventory();
	AActor* const Target = GetUpgradedActor();
	if( Target )
	{
		// Runs before the new building exists. Its counterpart, Execute_Upgrade, follows in
		// FinishUpgrade, when both buildings stand.
		IKRDismantleInterface::Execute_PreUpgrade( Target );
	}

	AKRBuildableSubsystem::Get( GetWorld() )->GetNewNetConstructionID( netConstructionID );
	TArray<AActor*> BuiltActors;
	// BuiltActors receives the further actors that were built, not the one returned, which is why
	// the first is counted or inserted separately below.
	AActor* const Built = mHologram->Construct( BuiltActors, netConstructionID );
	if( !Built )
	{
		// Nothing has been paid or refunded yet, so a failure costs the player no items and leaves
		// the target standing.
		return false;
	}

	UKRInventoryLibrary::PayCost( *Inventory, Cost );
	TellPlayerOfConstruction( BuiltActors.Num() );
	if( Target )
	{
		FinishUpgrade( *Target, *Built );
	}

	// Read now, as BeginNextPlacement may change or replace the hologram. TellPlayerOfConstruction
	// is called before it for the same reason.
	const TSubclassOf<AActor> BuiltClass = mHologram->GetActorClass();
	BeginNextPlacement();

	if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
	{
		Statistics->Stat_ActorBuilt( BuiltClass, Inventory->GetOwningPlayerState() );
	}

	// The buildings of a large blueprint follow later.
	const auto OnPlaced = [ State = TWeakObjectPtr<UKRBuildGunStateBuild>( this ) ]( const TArray<AKRBuildable*>& buildables )
	{
		// The call may come long after this function has returned, when the state no longer
		// exists.
		if( State.IsValid() )
		{
			State->DispatchConstructionEvents( TArray<AActor*>( buildables ) );
		}
	};
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	// If the subsystem takes the callback, it reports the buildings itself. Otherwise the events
	// are sent at once, so each construction is reported by one way only.
	if( !Blueprints || !Blueprints->CallWhenPlaced( *Built, OnPlaced ) )
	{
		BuiltActors.Insert( Built, 0 );
		DispatchConstructionEvents( BuiltActors );
	}
	return true;
}

void UKRBuildGunStateBuild::TellPlayerOfConstruction( int32 numChildren )
{
	Client_OnBuildableConstructed( GetDescriptor() );
	if( !IsBlueprintRecipeActive() )
	{
		// In a zoop each child is a building of the recipe: 4 children and the first make 5.
		// Without zooping the children are mere extras, and the count is 1.
		Client_OnRecipeBuilt( mActiveRecipe, mHologram->CanBeZooped() ? numChildren + 1 : 1 );
	}
	else if( mActiveBlueprintDescriptor )
	{
		Client_OnBlueprintConstructed( mActiveBlueprintDescriptor->GetItemNameFromInstanceAsString(), 1 );
	}
}

void UKRBuildGunStateBuild::FinishUpgrade( AActor& target, AActor& built )
{
	// Comes first because it lets the replacement take over from the target. The customization
	// compared below would otherwise not have been passed on yet.
	IKRDismantleInterface::Execute_Upgrade( &target, &built );

	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund( &target, Refund, IsBuildingFree() );
	AKRBuildable* const Replaced = Cast<AKRBuildable>( &target );
	AKRBuildable* const Replacement = Cast<AKRBuildable>( &built );
	if( Replaced && Replacement && !IsBuildingFree() )
	{
		WithholdInheritedCustomization( Refund, *Replaced, *Replacement );
	}
	DismantleWithRefund( target, Refund );
	// The target has been dismantled, so the state must not go on naming it as the building to
	// replace.
	mUpgradedActor = nullptr;
}

// Gives the full refund, unlike FinishUpgrade, as there is no replacement here that could have
// inherited a customization.
void UKRBuildGunStateBuild::DismantleReplacedBuilding( AActor& building )
{
	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund( &building, Refund, IsBuildingFree() );
	DismantleWithRefund( building, Refund );
}

void UKRBuildGunStateBuild::DismantleWithRefund( AActor& building, const TArray<FInventoryStack>& refund )
{
	// The refund is given while the building still stands, since GiveRefund is handed the actor.
	GiveRefund( building, refund );

	TArray<AActor*> Dismantled = { &building };
	// The children are collected before anything is dismantled, while the building can still name
	// them.
	IKRDismantleInterface::Execute_GetChildDismantleActors( &building, Dismantled );
	for( AActor* const Actor : Dismantled )
	{
		// Dismantling one actor may destroy another in the list, so each is checked just before
		// its turn.
		if( IsValid( Actor ) && KRBuildGunTargets::HasDismantleInterface( *Actor ) )
		{
			IKRDismantleInterface::Execute_Dismantle( Actor );
		}
	}
}

void UKRBuildGunStateBuild::DispatchConstructionEvents( const TArray<AActor*>& builtActors ) const
{
	for( const AActor* const Actor : builtActors )
	{
		HandleBuildableAchievementTags( Cast<AKRBuildable>( Actor ) );
	}

	const auto Dispatch = [ this ]( const FGameplayTag& tag, int32 amount )
	{
		// Keeps empty events away from the listeners. Three foundations with belts of 12.4 and 7.6
		// metres send 3 for foundations and 12 + 8 = 20 for belts, but nothing for pipelines or
		// railroads.
		if( amount > 0 )
		{
			KRGameplayEventTags::Dispatch( GetWorld(), tag, GetPlayerController(), amount );
		}
	};
	Dispatch( KRGameplayEventTags::FoundationPlaced, CountBuiltFoundations( builtActors ) );
	Dispatch( KRGameplayEventTags::ConveyorBeltPlaced, SumBuiltMetres<AKRBuildableConveyorBelt>( builtActors ) );
	Dispatch( KRGameplayEventTags::PipelinePlaced, SumBuiltMetres<AKRBuildablePipeline>( builtActors ) );
	Dispatch( KRGameplayEventTags::RailroadPlaced, SumBuiltMetres<AKRBuildableRailroadTrack>( builtActors ) );
}

void UKRBuildGunStateBuild::HandleBuildableAchievementTags( const AKRBuildable* buildable ) const
{
	const UKRBuildableSparseDataObject* const Data = buildable ? buildable->GetBuildableSparseData() : nullptr;
	// The caller passes null for an actor that is no building, and a building without a valid tag
	// has no event of its own.
	if( Data && Data->mBuildableTag.IsValid() )
	{
		KRGameplayEventTags::Dispatch( GetWorld(), Data->mBuildableTag, GetPlayerController(), 1 );
	}
}

// --- The answers ---

void UKRBuildGunStateBuild::Client_OnBuildableFailedConstruction_Implementation( FNetConstructionID netConstructionID )
{
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		// The ID is the one under which SendConstructRequest spawned the pending hologram, so
		// other requests still under way keep theirs.
		Subsystem->RemovePendingConstructionHologram( netConstructionID );
	}
}

void UKRBuildGunStateBuild::Client_OnBuildableConstructed_Implementation( TSubclassOf<UKRItemDescriptor> itemDescriptor )
{
	if( AKRPlayerState* const PlayerState = GetPlayerState() )
	{
		PlayerState->BuildableConstructedDelegate.Broadcast( itemDescriptor );
	}
}

void UKRBuildGunStateBuild::Client_OnRecipeBuilt_Implementation( TSubclassOf<UKRRecipe> recipe, int32 numConstructed )
{
	if( AKRPlayerState* const PlayerState = GetPlayerState() )
	{
		PlayerState->Native_OnRecipeConstructed( recipe, numConstructed );
	}
}

void UKRBuildGunStateBuild::Client_OnBlueprintConstructed_Implementation( const FString& blueprintName, int32 numConstructed )
{
	if( AKRPlayerState* const PlayerState = GetPlayerState() )
	{
		// A blueprint counts as one, however many buildings it holds, because
		// TellPlayerOfConstruction sends 1.
		PlayerState->Native_OnBlueprintConstructed( blueprintName, numConstructed );
	}
}
