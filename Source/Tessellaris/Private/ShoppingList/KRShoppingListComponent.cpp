/*
 * Keeps a player's shopping list in two forms: arrays of entries, which pair a class or a
 * blueprint name with an amount, and a map of list objects for the player on this machine. The
 * objects are first built from the entries. After that, control runs the other way: an edit
 * changes the amount of an object, which reports to this component, and the component updates the
 * map, its own entries and those of the server, then broadcasts. The entries replicate only at the
 * start, so client and server must both apply later edits.
 */
#include "ShoppingList/KRShoppingListComponent.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "ShoppingList/KRShoppingListObject.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRShoppingListComponent )

/** Sets the amount of the first entry that matches, or appends newEntry. An amount below 1 removes all entries that match. */
template<class EntryType, class PredicateType> static void SetEntryAmount( TArray<EntryType>& entries, const EntryType& newEntry, PredicateType matches )
{
	if( newEntry.Amount < 1 )
	{
		entries.RemoveAll( matches );
	}
	else if( EntryType* const Entry = entries.FindByPredicate( matches ) )
	{
		Entry->Amount = newEntry.Amount;
	}
	else
	{
		entries.Add( newEntry );
	}
}

// The predicate keeps a reference to the name, so the string must outlive it.
static auto MatchesBlueprintName( const FString& name, ESearchCase::Type searchCase )
{
	return [ &name, searchCase ]( const FShoppingListBlueprintEntry& entry ) { return entry.BlueprintName.Equals( name, searchCase ); };
}

UKRShoppingListComponent::UKRShoppingListComponent() { SetIsReplicatedByDefault( true ); }

UKRShoppingListComponent* UKRShoppingListComponent::GetShoppingListComponent( const APlayerController* playerController )
{
	const AKRPlayerState* const PlayerState = playerController ? playerController->GetPlayerState<AKRPlayerState>() : nullptr;
	return PlayerState ? PlayerState->GetShoppingListComponent() : nullptr;
}

void UKRShoppingListComponent::BeginPlay()
{
	Super::BeginPlay();
	// Only a host or a single player passes both tests. A remote client builds its objects when
	// the entries arrive in the OnRep functions, and for a remote player the server keeps just the
	// entries.
	if( OwnerHasAuthority() && OwnerHasLocalNetOwner() )
	{
		SetupInitialShoppingListObjectForBlueprints();
		SetupInitialShoppingListObjectForClassEntries();
	}
}

void UKRShoppingListComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Later changes are not sent down, because the owning client makes its edits in its own arrays
	// too. Sending them could let an older state from the server overwrite an edit that is still
	// on its way.
	DOREPLIFETIME_CONDITION( UKRShoppingListComponent, mShoppingListBlueprints, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( UKRShoppingListComponent, mShoppingListClassEntries, COND_InitialOnly );
}

void UKRShoppingListComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	mShoppingListBlueprints.RemoveAll( []( const FShoppingListBlueprintEntry& entry ) { return entry.BlueprintName.IsEmpty() && entry.Amount <= 0; } );
	mShoppingListClassEntries.RemoveAll( []( const FShoppingListClassEntry& entry ) { return entry.ObjectClass && entry.Amount <= 0; } );

	mShoppingListRecipes.RemoveAll( []( const FShoppingListRecipeEntry& entry ) { return !entry.RecipeClass || entry.Amount < 1; } );
	MigrateShoppingList( mShoppingListRecipes );
	// Emptying the old list keeps its entries from being migrated a second time.
	mShoppingListRecipes.Empty();
}

bool UKRShoppingListComponent::OwnerHasAuthority() const { return GetOwner() && GetOwner()->HasAuthority(); }

bool UKRShoppingListComponent::OwnerHasLocalNetOwner() const { return GetOwner() && GetOwner()->HasLocalNetOwner(); }

// ---------------------------------------------------------------------------------------------------------------------
// Queries

void UKRShoppingListComponent::GetShoppingListObjects( TArray<UKRShoppingListObject*>& out_objects ) const
{
	out_objects.Reset( mShoppingListObjects.Num() );
	for( const auto& Pair : mShoppingListObjects )
	{
		out_objects.Add( Pair.Value );
	}
}

UKRShoppingListObject* UKRShoppingListComponent::GetShoppingListObjectFromClass( TSubclassOf<UObject> objectClass, bool& out_result ) const
{
	return GetShoppingListObjectFromObject( objectClass.Get(), out_result );
}

UKRShoppingListObject* UKRShoppingListComponent::GetShoppingListObjectFromObject( UObject* object, bool& out_result ) const
{
	UKRShoppingListObject* const ListObject = mShoppingListObjects.FindRef( object );
	out_result = ListObject != nullptr;
	return ListObject;
}

TArray<FItemAmount> UKRShoppingListComponent::GetShoppingListCost() const
{
	// Summing in a map gives each item class one line, however many list objects need it. If one
	// object needs 6 of an item and another needs 4, the result holds that item once with 10.
	TMap<TSubclassOf<UKRItemDescriptor>, int32> Costs;
	for( const auto& Pair : mShoppingListObjects )
	{
		Pair.Value->AddCost( Costs );
	}

	TArray<FItemAmount> Amounts;
	Amounts.Reserve( Costs.Num() );
	for( const auto& Cost : Costs )
	{
		Amounts.Emplace( Cost.Key, Cost.Value );
	}
	return Amounts;
}

// ---------------------------------------------------------------------------------------------------------------------
// Edits

void UKRShoppingListComponent::UpdateObjectMap( UKRShoppingListObject* listObject )
{
	// An amount below 1 means removal. The removal is broadcast even if the key is not in the map,
	// which ClearShoppingList relies on after it has emptied the map.
	UObject* const Key = listObject->GetIdentifierObject();
	if( listObject->GetAmount() < 1 )
	{
		mShoppingListObjects.Remove( Key );
		mOnShoppingListObjectRemoved.Broadcast( listObject );
		return;
	}

	// A second object for the same key replaces the first, because its amount is the one that the entry gets.
	const bool WasListed = mShoppingListObjects.Contains( Key );
	mShoppingListObjects.Add( Key, listObject );
	( WasListed ? mOnShoppingListObjectUpdated : mOnShoppingListObjectAdded ).Broadcast( listObject );
}

void UKRShoppingListComponent::UpdateShoppingListObjectClass( UKRShoppingListObject_Class* listObject )
{
	if( !listObject || !listObject->GetIdentifierObject() )
	{
		return;
	}
	UpdateObjectMap( listObject );
	if( !OwnerHasAuthority() )
	{
		Server_SetNumForClassInShoppingList( listObject->GetSubclass(), listObject->GetAmount() );
	}
	// The implementation is called directly, so it runs on this machine. With authority it is the
	// whole edit; on a client it brings the local arrays in line with those of the server, which
	// do not replicate again.
	Server_SetNumForClassInShoppingList_Implementation( listObject->GetSubclass(), listObject->GetAmount() );
	BroadcastShoppingListUpdated();
}

void UKRShoppingListComponent::UpdateShoppingListObjectBlueprint( UKRShoppingListObject_Object* listObject )
{
	// Only blueprint descriptors can be listed this way. For null or another kind of object the
	// cast gives null, and nothing changes.
	const UKRBlueprintDescriptor* const Blueprint = listObject ? Cast<UKRBlueprintDescriptor>( listObject->GetObject() ) : nullptr;
	if( !Blueprint )
	{
		return;
	}
	UpdateObjectMap( listObject );
	const FString Name = Blueprint->GetItemNameFromInstanceAsString();
	if( !OwnerHasAuthority() )
	{
		Server_SetNumBlueprintsInShoppingList( Name, listObject->GetAmount() );
	}
	Server_SetNumBlueprintsInShoppingList_Implementation( Name, listObject->GetAmount() );
	BroadcastShoppingListUpdated();
}

void UKRShoppingListComponent::Server_SetNumForClassInShoppingList_Implementation( TSubclassOf<UObject> inClass, int32 totalAmount )
{
	// The amount is a total and not a difference, so repeating a call leaves the same list, and 0
	// takes the class off it.
	if( inClass )
	{
		SetEntryAmount( mShoppingListClassEntries, FShoppingListClassEntry{ inClass, totalAmount },
			[ inClass ]( const FShoppingListClassEntry& entry ) { return entry.ObjectClass.Get() == inClass.Get(); } );
	}
}

void UKRShoppingListComponent::Server_SetNumBlueprintsInShoppingList_Implementation( const FString& blueprintName, int32 totalAmount )
{
	if( blueprintName.IsEmpty() )
	{
		return;
	}
	const FShoppingListBlueprintEntry Entry{ blueprintName, totalAmount };
	const auto HasName = MatchesBlueprintName( Entry.BlueprintName, ESearchCase::CaseSensitive );
	// The limits hold back new names only. Once the list has MaxBlueprintEntries entries, a
	// further name is ignored, but a listed one can still get another amount, or 0 to be removed.
	// A client runs the same test on its own arrays.
	const bool CanAddEntry = mShoppingListBlueprints.Num() < MaxBlueprintEntries && blueprintName.Len() <= UKRBlueprintDescriptor::MaxNameLength;
	if( CanAddEntry || mShoppingListBlueprints.ContainsByPredicate( HasName ) )
	{
		SetEntryAmount( mShoppingListBlueprints, Entry, HasName );
	}
}

void UKRShoppingListComponent::Server_ClearShoppingList_Implementation() { ClearShoppingList(); }

void UKRShoppingListComponent::ClearShoppingList()
{
	if( GetOwner() && !OwnerHasAuthority() )
	{
		Server_ClearShoppingList();
	}
	mShoppingListBlueprints.Empty();
	mShoppingListClassEntries.Empty();

	TArray<UKRShoppingListObject*> ListObjects;
	GetShoppingListObjects( ListObjects );
	// The map is emptied before the amounts are set to 0. Each SetAmount comes back through
	// UpdateObjectMap, so a listener to the removals already finds an empty map, and the loop
	// walks a copy that these calls cannot change.
	mShoppingListObjects.Empty();
	for( UKRShoppingListObject* ListObject : ListObjects )
	{
		ListObject->SetAmount( 0 );
	}

	if( OwnerHasLocalNetOwner() )
	{
		mOnShoppingListCleared.Broadcast();
		BroadcastShoppingListUpdated();
	}
}

void UKRShoppingListComponent::RemoveFromShoppingList( TSubclassOf<UObject> objectClass )
{
	if( UKRShoppingListObject* const ListObject = mShoppingListObjects.FindRef( objectClass.Get() ) )
	{
		// The object reports its new amount of 0 to this component, which then takes it out of the
		// map and the entries.
		ListObject->ClearAmount();
	}
}

void UKRShoppingListComponent::RemoveAmountFromShoppingList( TSubclassOf<UObject> objectClass, int32 amount )
{
	if( UKRShoppingListObject* const ListObject = mShoppingListObjects.FindRef( objectClass.Get() ) )
	{
		// With 5 listed, removing 2 leaves 3, and removing 9 leaves 0, which takes the class off
		// the list. An amount below 1 changes nothing.
		ListObject->DecreaseAmount( amount );
	}
}

void UKRShoppingListComponent::RemoveBlueprintFromShoppingList( const FString& blueprintName, int32 amount )
{
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( blueprintName.IsEmpty() || !Blueprints )
	{
		return;
	}
	UKRBlueprintDescriptor* const Descriptor = Blueprints->FindBlueprintDescriptor( blueprintName );
	if( UKRShoppingListObject* const ListObject = Descriptor ? mShoppingListObjects.FindRef( Descriptor ).Get() : nullptr )
	{
		ListObject->DecreaseAmount( amount );
	}
}

void UKRShoppingListComponent::OnBlueprintRemoved( const FString& blueprintName )
{
	for( const auto& Pair : mShoppingListObjects )
	{
		UKRBlueprintDescriptor* const Blueprint = Cast<UKRBlueprintDescriptor>( Pair.Key );
		if( Blueprint && Blueprint->GetItemNameFromInstanceAsString().Equals( blueprintName, ESearchCase::CaseSensitive ) )
		{
			// The object is read before Remove, because Pair refers to memory of the map. The loop
			// must end right after the removal, since the map may not change under a running
			// iteration.
			UKRShoppingListObject* const ListObject = Pair.Value;
			mShoppingListObjects.Remove( Blueprint );
			mOnShoppingListObjectRemoved.Broadcast( ListObject );
			break;
		}
	}

	// The entries are searched even if no object was found, because an entry can exist without
	// one, for instance when its blueprint had no descriptor during the setup.
	const int32 NumRemoved = mShoppingListBlueprints.RemoveAll( MatchesBlueprintName( blueprintName, ESearchCase::CaseSensitive ) );
	if( NumRemoved > 0 && OwnerHasLocalNetOwner() )
	{
		if( !OwnerHasAuthority() )
		{
			Server_SetNumBlueprintsInShoppingList( blueprintName, 0 ); // An edit may have reached the server after the deletion.
		}
		BroadcastShoppingListUpdated();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Notifications

void UKRShoppingListComponent::UpdateShoppingList()
{
	const UWorld* const World = GetWorld();
	// Several calls before the next tick lead to one broadcast, because a timer that is still
	// pending is not set again.
	if( World && !World->GetTimerManager().IsTimerActive( mBroadcastTimerHandle ) )
	{
		mBroadcastTimerHandle = World->GetTimerManager().SetTimerForNextTick( this, &UKRShoppingListComponent::BroadcastShoppingListUpdated );
	}
}

void UKRShoppingListComponent::BroadcastShoppingListUpdated()
{
	if( AKRPlayerState* const PlayerState = GetOwner<AKRPlayerState>() )
	{
		PlayerState->mOnShoppingListUpdated.Broadcast();
	}
	mOnShoppingListUpdated.Broadcast();
}

// ---------------------------------------------------------------------------------------------------------------------
// Building the list objects. Each new object writes its amount back to the entries, so the loops walk copies of them.

void UKRShoppingListComponent::OnRep_ShoppingListBlueprints()
{
	// The flag outlives a call that comes too early: as long as the owner is not known to be
	// local, SetupPendingShoppingListObjects returns without clearing it, and a later call can
	// still build the objects.
	mBlueprintsNeedObjects = true;
	SetupPendingShoppingListObjects();
}

void UKRShoppingListComponent::OnRep_ShoppingListClassEntries()
{
	mClassEntriesNeedObjects = true;
	SetupPendingShoppingListObjects();
}

void UKRShoppingListComponent::SetupPendingShoppingListObjects()
{
	if( !OwnerHasLocalNetOwner() )
	{
		return;
	}
	if( mBlueprintsNeedObjects )
	{
		mBlueprintsNeedObjects = false;
		SetupInitialShoppingListObjectForBlueprints();
	}
	if( mClassEntriesNeedObjects )
	{
		mClassEntriesNeedObjects = false;
		SetupInitialShoppingListObjectForClassEntries();
	}
}

void UKRShoppingListComponent::AddInitialObject( UKRShoppingListObject* listObject )
{
	mShoppingListObjects.Add( listObject->GetIdentifierObject(), listObject );
	mOnShoppingListObjectAdded.Broadcast( listObject );
}

void UKRShoppingListComponent::SetupInitialShoppingListObjectForClassEntries()
{
	const TArray<FShoppingListClassEntry> Entries = mShoppingListClassEntries;
	for( const FShoppingListClassEntry& Entry : Entries )
	{
		if( IsValid( Entry.ObjectClass.Get() ) )
		{
			// The component has to be the outer, because the object reports its amount to its
			// outer.
			UKRShoppingListObject_Class* const ListObject = NewObject<UKRShoppingListObject_Class>( this );
			ListObject->Init( Entry.ObjectClass, Entry.Amount );
			AddInitialObject( ListObject );
		}
	}
	BroadcastShoppingListUpdated();
}

void UKRShoppingListComponent::SetupInitialShoppingListObjectForBlueprints()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRBlueprintSubsystem& blueprints )
		{
			TMap<FString, UKRBlueprintDescriptor*> DescriptorsByName; // String keys ignore case.
			for( UKRBlueprintDescriptor* Descriptor : blueprints.GetAllBlueprintDescriptors() )
			{
				if( Descriptor )
				{
					DescriptorsByName.Add( Descriptor->GetItemNameFromInstanceAsString(), Descriptor );
				}
			}
			const TArray<FShoppingListBlueprintEntry> Entries = mShoppingListBlueprints;
			for( const FShoppingListBlueprintEntry& Entry : Entries )
			{
				// FindRef gives null for a name without a descriptor. Such an entry gets no object
				// yet and stays in the array, where OnBlueprintAvailable can find it once the
				// descriptor turns up.
				SetupBlueprintFromBlueprintEntry( DescriptorsByName.FindRef( Entry.BlueprintName ), Entry.Amount );
			}

			BroadcastShoppingListUpdated();
			// The setup can run again when the entries replicate, so the binding is added only if
			// it is not there yet.
			blueprints.OnBlueprintDescriptorUpdated.AddUniqueDynamic( this, &UKRShoppingListComponent::OnBlueprintAvailable );
		} );
}

void UKRShoppingListComponent::SetupBlueprintFromBlueprintEntry( UKRBlueprintDescriptor* descriptor, int32 amount )
{
	if( descriptor )
	{
		UKRShoppingListObject_Object* const ListObject = NewObject<UKRShoppingListObject_Object>( this );
		ListObject->Init( descriptor, amount );
		AddInitialObject( ListObject );
	}
}

void UKRShoppingListComponent::OnBlueprintAvailable( UKRBlueprintDescriptor* descriptor )
{
	if( !descriptor || mShoppingListObjects.Contains( descriptor ) )
	{
		return;
	}
	const FString Name = descriptor->GetItemNameFromInstanceAsString();
	// Case is ignored to match the lookup in the setup, where an entry "Base" also finds a
	// descriptor "base".
	if( const FShoppingListBlueprintEntry* const Entry = mShoppingListBlueprints.FindByPredicate( MatchesBlueprintName( Name, ESearchCase::IgnoreCase ) ) )
	{
		// The amount is passed by value, so it stays good when Init leads to a write in the array
		// that Entry points into.
		SetupBlueprintFromBlueprintEntry( descriptor, Entry->Amount );
		BroadcastShoppingListUpdated();
	}
}

void UKRShoppingListComponent::MigrateShoppingList( const TArray<FShoppingListRecipeEntry>& legacyEntries )
{
	for( const FShoppingListRecipeEntry& Entry : legacyEntries )
	{
		mShoppingListClassEntries.Add( FShoppingListClassEntry{ Entry.RecipeClass.Get(), Entry.Amount } );
	}
}

void UKRShoppingListComponent::CopyShoppingListComponent( const UKRShoppingListComponent* other )
{
	if( other )
	{
		// Only the entries are copied. A list object is tied to one component through its outer
		// and would go on reporting its edits there.
		mShoppingListBlueprints = other->mShoppingListBlueprints;
		mShoppingListClassEntries = other->mShoppingListClassEntries;
	}
}
