/*
 * Carries out on the server what a player does in the windows of buildings, vehicles, crates and
 * drop pods. Server_BeginUse ties the owning player's living character to one actor and starts a
 * timer. The timer runs UpdateUse, which ends the use once CanContinueUse fails, and otherwise
 * advances an order at a workbench. The other requests work on the actor in use, so apart from
 * moves between the character's own inventories they need a use that has begun. EndUse lets go of
 * the actor and resets the state that all of them share.
 */
#include "WindowCalls.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRRestroom.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRPortableMiner.h"
#include "Inventory/KRCrate.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRWorkBench.h"
#include "Narrative/KRStorySubsystem.h"
#include "MachineWindow.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRDropPod.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( WindowCalls )

static UKRWorkBench* FindWorkBench( const AActor* actor ) { return actor ? actor->FindComponentByClass<UKRWorkBench>() : nullptr; }

// Recipes are looked up by the producer's class. For a manufacturer that is the class of the
// building, but for a workbench that of the component, not of the actor that carries it.
static bool IsRecipeOfferedBy( const UObject& producer, TSubclassOf<UKRRecipe> recipe )
{
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	AKRRecipeManager::Get( producer.GetWorld() )->GetAvailableRecipesForProducer( producer.GetClass(), Recipes );
	return Recipes.Contains( recipe );
}

static bool HoldsFluid( const UKRInventoryComponent& inventory, int32 idx )
{
	FInventoryStack Stack;
	// Counts each form other than solid as a fluid. An empty slot holds none, so it can still take
	// part in a move.
	return inventory.GetStackFromIndex( idx, Stack ) && Stack.HasItems() && UKRItemDescriptor::GetForm( Stack.Item.ItemClass ) != EResourceForm::RF_SOLID;
}

/** Returns whether the slot belongs to a calendar day that nobody has opened. An index of -1, which means any slot, is always refused for a calendar. */
static bool IsBehindClosedDoor( const UKRInventoryComponent& inventory, int32 idx )
{
	const AKRBuildableCalendar* const Calendar = Cast<AKRBuildableCalendar>( inventory.GetOwner() );
	// Slots count from 0 and days from 1, so slot 0 asks for day 1. An index of -1 asks for day 0.
	return Calendar && !Calendar->IsSlotOpened( idx + 1 );
}

/** Moves a stack onto the stacks of its class in another inventory, and then into the empty slots. */
static void SpreadStack( UKRInventoryComponent& source, int32 sourceIdx, UKRInventoryComponent& destination )
{
	// The first pass only merges, and the second fills empty slots too. Take a stack of 70, an
	// empty slot 0, and a slot 1 with room for 40 more: the first pass skips slot 0 and moves 40
	// into slot 1, and the second puts the other 30 into slot 0.
	for( const bool TakesEmptySlots : { false, true } )
	{
		for( int32 Index = 0; Index < destination.GetSizeLinear() && source.IsSomethingOnIndex( sourceIdx ); ++Index )
		{
			const FInventoryItem& Moved = source.GetStackFromIndex( sourceIdx ).Item;
			const FInventoryItem& There = destination.GetStackFromIndex( Index ).Item;
			// Items with a state of their own are not merged, even if their classes match. They
			// can only go to an empty slot.
			const bool CanMerge = There.ItemClass == Moved.ItemClass && !There.HasState() && !Moved.HasState();
			if( destination.IsIndexEmpty( Index ) ? TakesEmptySlots : CanMerge )
			{
				UKRInventoryLibrary::MoveInventoryItem( &source, sourceIdx, &destination, Index );
			}
		}
	}
}

void UWindowCalls::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Of the members that describe a use, only mUsedActor is sent to clients. mUser is not, so
	// CanContinueUse gives a useful answer on the server only.
	DOREPLIFETIME( UWindowCalls, mUsedActor );
}

// ---------------------------------------------------------------------------------------------------------------------
// Beginning and ending a use

AKRCharacterPlayer* UWindowCalls::GetLivingCharacter() const
{
	AKRCharacterPlayer* const Character = GetOwnerPlayerCharacter();
	return IsValid( Character ) && Character->IsAliveAndWell() ? Character : nullptr;
}

// Vehicles are settled by the first branch and never reach the test for buildings. IsInPlay has to
// come before the window class is read, because Building is null for an actor that is no building.
bool UWindowCalls::HasWindow( const AActor* actor )
{
	if( const AKRVehicle* const Vehicle = Cast<AKRVehicle>( actor ) )
	{
		return IsValid( Vehicle ) && !Vehicle->GetIsDismantled() && IKRUseableInterface::Execute_IsUseable( Vehicle );
	}
	const AKRBuildable* const Building = Cast<AKRBuildable>( actor );
	return ( IsInPlay( Building ) && Building->GetInteractWidgetClass() )
		|| ( IsValid( actor ) && ( actor->IsA<AKRCrate>() || actor->IsA<AKRDropPod>() || actor->IsA<AKRPortableMiner>() ) );
}

// The actor comes from the client, so it must also be the one that the server finds to be the
// character's best usable actor. A workbench or truck that already has a user is refused.
bool UWindowCalls::CanBeginUse( const AKRCharacterPlayer& character, const AActor* actor ) const
{
	return HasWindow( actor ) && actor == character.GetBestUsableActor() && UKRUseState::CanUseInState( character.GetCachedUseState().State )
		&& !FindOnlyUser( actor );
}

// Only workbenches and the trunks of wheeled vehicles are kept to one user at a time. For other
// actors this returns null, so several players can use them together.
AKRCharacterPlayer* UWindowCalls::FindOnlyUser( const AActor* actor )
{
	const UKRWorkBench* const Bench = FindWorkBench( actor );
	const AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>( actor );
	AKRCharacterPlayer* const User = Bench ? Bench->GetWorkBenchUser() : Truck ? Truck->GetTrunkUser() : nullptr;
	return IsValid( User ) ? User : nullptr;
}

bool UWindowCalls::CanContinueUse() const
{
	// Measures how far the user has strayed from where he began, with that spot moving along with
	// the actor. If he began 300 units beside a truck and the truck drives 1000 units on, he has
	// to be near the spot 300 units beside its new place. The offset does not turn with the actor.
	return HasWindow( mUsedActor ) && mUser && mUser == GetLivingCharacter()
		&& FVector::Dist( mUser->GetActorLocation(), mUsedActor->GetActorLocation() + mUserOffset ) <= mUser->GetUseDistance();
}

void UWindowCalls::Server_BeginUse_Implementation( AActor* actor )
{
	// Ends the former use first. Otherwise a player who opens the same workbench again would be
	// refused because of himself, and the actor he left would keep him registered.
	EndUse();
	AKRCharacterPlayer* const Character = GetLivingCharacter();
	if( !Character || !CanBeginUse( *Character, actor ) )
	{
		const AKRCharacterPlayer* const User = FindOnlyUser( actor );
		const AKRPlayerState* const State = User ? User->GetControllingPlayerState() : nullptr;
		// The name stays empty when the refusal has another cause than a user, or when that user
		// has no player state.
		Client_RefuseUse( actor, State ? State->GetPlayerName() : FString() );
		return;
	}
	mUsedActor = actor;
	mUser = Character;
	// Kept for CanContinueUse, which adds it to the actor's position at that time.
	mUserOffset = Character->GetActorLocation() - actor->GetActorLocation();
	IKRUseableInterface::Execute_RegisterInteractingPlayer( actor, Character );
	if( UKRWorkBench* const Bench = FindWorkBench( actor ) )
	{
		Bench->SetWorkBenchUser( Character );
	}
	if( AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>( actor ) )
	{
		Truck->SetTrunkUser( Character );
	}
	// Each use binds this again, and AddUnique keeps it to a single binding.
	GetOwnerPlayerController()->OnDestroyed.AddUniqueDynamic( this, &UWindowCalls::OnControllerDestroyed );
	GetWorld()->GetTimerManager().SetTimer( mUpdateTimer, this, &UWindowCalls::UpdateUse, UpdateInterval, true );
}

void UWindowCalls::Client_RefuseUse_Implementation( AActor* actor, const FString& userName )
{
	const AKRPlayerController* const Player = GetOwnerPlayerController();
	UKRGameUI* const GameUI = Player ? Player->GetGameUI() : nullptr;
	// The actor can arrive as null, for example when it no longer exists on this client.
	if( !GameUI || !actor )
	{
		return;
	}
	TArray<UKRInteractWidget*> Open;
	GameUI->GetInteractWidgetsOfInteractObject( actor, Open );
	for( UKRInteractWidget* const Widget : Open )
	{
		if( UMachineWindow* const Window = Cast<UMachineWindow>( Widget ) )
		{
			Window->OnUseRefused( userName );
		}
	}
}

void UWindowCalls::Server_EndUse_Implementation() { EndUse(); }

// Can be called when nothing is in use: it then skips the actor and only resets the members. It
// also skips an actor that has been destroyed in the meantime.
void UWindowCalls::EndUse()
{
	if( IsValid( mUsedActor ) && mUser )
	{
		IKRUseableInterface::Execute_UnregisterInteractingPlayer( mUsedActor, mUser );
		// Clears the bench only if it still names this user, so that another player's claim is
		// left alone.
		if( UKRWorkBench* const Bench = FindWorkBench( mUsedActor ); Bench && Bench->GetWorkBenchUser() == mUser )
		{
			Bench->SetWorkBenchUser( nullptr );
		}
		if( AKRWheeledVehicle* const Truck = Cast<AKRWheeledVehicle>( mUsedActor ) )
		{
			Truck->SetTrunkUser( nullptr );
		}
	}
	// Reset after the actor has been released, since the release needs both pointers.
	mUsedActor = nullptr;
	mUser = nullptr;
	mNumCraftsLeft = 0;
	GetWorld()->GetTimerManager().ClearTimer( mUpdateTimer );
}

void UWindowCalls::UpdateUse()
{
	if( !CanContinueUse() )
	{
		EndUse();
	}
	else if( mNumCraftsLeft > 0 )
	{
		// The bench can be dereferenced because only Server_Craft raises the count, after it has
		// found a bench on the used actor, and EndUse sets it back to 0 when the actor changes.
		ContinueCrafting( *FindWorkBench( mUsedActor ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Inventories

bool UWindowCalls::CanAccess( const UKRInventoryComponent* inventory ) const
{
	const AKRCharacterPlayer* const Character = GetLivingCharacter();
	if( !Character || !IsValid( inventory ) )
	{
		return false;
	}
	const AActor* const Owner = inventory->GetOwner();
	const AKRDropPod* const Pod = Cast<AKRDropPod>( Owner );
	if( Pod && !Pod->HasBeenOpened() )
	{
		return false; // What a player put in would take the place of the reward.
	}
	// The window of a splitter shows its rules, but not the items that are passing through it.
	return Owner && ( Owner == Character || ( Owner == GetUsed<AActor>() && !Owner->IsA<AKRBuildableConveyorAttachment>() ) );
}

void UWindowCalls::Server_MoveStack_Implementation( UKRInventoryComponent* source, int32 sourceIdx, UKRInventoryComponent* destination, int32 destinationIdx )
{
	// Both ends are checked in the same way, because the client names both inventories. A fluid at
	// either end stops the move.
	if( !CanAccess( source ) || !CanAccess( destination ) || !source->IsValidIndex( sourceIdx ) || HoldsFluid( *source, sourceIdx )
		|| HoldsFluid( *destination, destinationIdx ) || IsBehindClosedDoor( *source, sourceIdx ) || IsBehindClosedDoor( *destination, destinationIdx ) )
	{
		return;
	}
	if( destinationIdx != INDEX_NONE )
	{
		UKRInventoryLibrary::MoveInventoryItem( source, sourceIdx, destination, destinationIdx );
	}
	else if( source != destination )
	{
		SpreadStack( *source, sourceIdx, *destination );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Machines and workbenches

void UWindowCalls::Server_ChooseRecipe_Implementation( TSubclassOf<UKRRecipe> recipe )
{
	AKRBuildableManufacturer* const Machine = GetUsed<AKRBuildableManufacturer>();
	// Choosing the current recipe again returns early, so the machine keeps its contents. A null
	// recipe skips the test for what is offered, and so clears the machine.
	if( !Machine || recipe == Machine->GetCurrentRecipe() || ( recipe && !IsRecipeOfferedBy( *Machine, recipe ) ) )
	{
		return;
	}
	// The recipe changes only once both inventories have been cleared for the user. If the inputs
	// cannot be moved, the outputs are not touched and the old recipe stays.
	if( Machine->MoveOrDropInputInventory( mUser ) && Machine->MoveOrDropOutputInventory( mUser ) )
	{
		Machine->SetRecipe( recipe );
	}
}

void UWindowCalls::Server_SetClockSpeed_Implementation( float potential )
{
	AKRBuildableFactory* const Machine = GetUsed<AKRBuildableFactory>();
	// IsFinite turns away NaN and infinity, which a client could send as a float.
	if( Machine && Machine->GetCanChangePotential() && FMath::IsFinite( potential ) && AKRUnlockSubsystem::Get( GetWorld() )->GetIsBuildingOverclockUnlocked() )
	{
		Machine->SetPendingPotential( potential );
	}
}

void UWindowCalls::Server_Craft_Implementation( TSubclassOf<UKRRecipe> recipe, int32 numCrafts )
{
	// A new request replaces the running order, even if it is refused below. A request for 0
	// crafts therefore cancels the order.
	mNumCraftsLeft = 0;
	UKRWorkBench* const Bench = FindWorkBench( GetUsed<AActor>() );
	if( Bench && numCrafts > 0 && IsRecipeOfferedBy( *Bench, recipe ) )
	{
		Bench->SetRecipe( recipe );
		// Reads the recipe back, so that nothing is crafted if the bench has not accepted it.
		mNumCraftsLeft = Bench->GetCurrentRecipe() == recipe ? numCrafts : 0;
	}
}

void UWindowCalls::ContinueCrafting( UKRWorkBench& bench )
{
	// Drops the whole order when the bench cannot produce, for instance for lack of ingredients.
	// It does not wait and resume later.
	if( !bench.CanProduce( bench.GetCurrentRecipe(), bench.GetInventory() ) )
	{
		mNumCraftsLeft = 0;
		return;
	}
	// UpdateInterval is also the period of the timer behind UpdateUse, so the bench gains as much
	// working time as has passed. The two must stay equal.
	bench.Produce( UpdateInterval );
	// The bench resets its progress when it has completed a craft.
	if( bench.GetManufacturingProgress() == 0.f )
	{
		// An order of 3 falls to 2 with the first completed craft. At 0, UpdateUse no longer calls
		// this.
		--mNumCraftsLeft;
	}
}

void UWindowCalls::Server_OpenDropPod_Implementation()
{
	AKRDropPod* const Pod = GetUsed<AKRDropPod>();
	if( Pod && Pod->CanPlayerOpen( mUser ) )
	{
		Pod->OpenDropPod( mUser );
	}
}

void UWindowCalls::Server_Flush_Implementation()
{
	AKRRestroom* const Restroom = GetUsed<AKRRestroom>();
	if( !Restroom )
	{
		return;
	}
	// The story asks what is being flushed.
	if( AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() ) )
	{
		Story->OnToiletFlushed( mUser, Restroom );
	}
	// Also runs when the world has no story subsystem.
	Restroom->GetStorageInventory()->Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Power

void UWindowCalls::Server_SetSwitchOn_Implementation( bool isSwitchOn )
{
	if( AKRBuildableCircuitSwitch* const Switch = GetUsed<AKRBuildableCircuitSwitch>() )
	{
		// Passes on the wanted state instead of toggling, so a request that arrives twice asks for
		// the same result.
		Switch->SetSwitchOn( isSwitchOn );
	}
}

void UWindowCalls::Server_ResetFuse_Implementation()
{
	const AKRBuildable* const Building = GetUsed<AKRBuildable>();
	if( !Building )
	{
		return;
	}
	// A building can have connections on different circuits, and the fuse of each is reset. A
	// connection without a circuit is passed over.
	for( const UKRPowerConnectionComponent* const Connection : TInlineComponentArray<UKRPowerConnectionComponent*>( Building ) )
	{
		if( UKRPowerCircuit* const Circuit = Connection->GetPowerCircuit() )
		{
			Circuit->ResetFuse( GetOwnerPlayerController() );
		}
	}
}
