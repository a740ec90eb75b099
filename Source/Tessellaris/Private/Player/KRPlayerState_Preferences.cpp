/*
 * Stores the player's interface choices: list and map filters, collapsed categories, opened
 * widgets, to-do lists and shop selections. Most setters follow one path: a client sends the
 * change to the server and applies it locally without waiting, and the server's handler calls the
 * same setter with authority. Limits on length and content sit in the setters, so both sides apply
 * them. The public to-do list differs, since it lives in the game state and this class only
 * carries it there and back.
 */
#include "Player/KRPlayerState.h"

#include "Blueprint/UserWidget.h"
#include "KRFiniteNumbers.h"
#include "KRGameState.h"
#include "Progression/KRSchematic.h"
#include "Resources/KRItemCategory.h"

/** Adds the value to the list unless it is there, or removes every occurrence. */
template<class T> static void SetListed( TArray<T>& list, const T& value, bool isListed )
{
	// Both branches can be repeated without further effect: listing a value twice keeps one entry,
	// and removing one that is absent does nothing.
	if( isListed )
	{
		list.AddUnique( value );
	}
	else
	{
		list.Remove( value );
	}
}

/** Appends the value. A list that has reached its limit takes no more duplicates. */
template<class T> static void AppendPreference( TArray<T>& list, const T& value )
{
	if( list.Num() < AKRPlayerState::MaxPreferenceEntries || !list.Contains( value ) )
	{
		list.Add( value );
	}
}

// A value received in a call can lie outside the enumerators, and this bound keeps those out of
// the lists. A type added after RT_DismantleCrate would be refused until the bound moves with it.
static bool IsKnownRepresentationType( ERepresentationType type ) { return type <= ERepresentationType::RT_DismantleCrate; }

static void SetTypeVisible( TArray<ERepresentationType>& hiddenTypes, ERepresentationType type, bool visible )
{
	// The list holds what is hidden, so an empty list shows everything. Making a type visible
	// needs no range test, because removing an unknown value changes nothing.
	if( visible )
	{
		hiddenTypes.Remove( type );
	}
	else if( IsKnownRepresentationType( type ) )
	{
		AppendPreference( hiddenTypes, type );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Lists and central storage

void AKRPlayerState::SetOnlyShowAffordableRecipes( bool enabled )
{
	// In the server's handler this test fails, so the setter does not call the server again and
	// just stores the value. The other setters of this kind rely on the same test.
	if( !HasAuthority() )
	{
		Server_SetOnlyShowAffordableRecipes( enabled );
	}
	mOnlyShowAffordableRecipes = enabled;
}

void AKRPlayerState::Server_SetOnlyShowAffordableRecipes_Implementation( bool enabled ) { SetOnlyShowAffordableRecipes( enabled ); }

void AKRPlayerState::SetTakeFromInventoryBeforeCentralStorage( bool takeFromInventoryBeforeCentralStorage )
{
	if( !HasAuthority() )
	{
		Server_SetTakeFromInventoryBeforeCentralStorage( takeFromInventoryBeforeCentralStorage );
	}
	mTakeFromInventoryBeforeCentralStorage = takeFromInventoryBeforeCentralStorage;
}

void AKRPlayerState::Server_SetTakeFromInventoryBeforeCentralStorage_Implementation( bool takeFromInventoryBeforeCentralStorage )
{
	SetTakeFromInventoryBeforeCentralStorage( takeFromInventoryBeforeCentralStorage );
}

void AKRPlayerState::SetCentralStorageInventoryWidgetExpanded( bool centralStorageInventoryWidgetExpanded )
{
	if( !HasAuthority() )
	{
		Server_SetCentralStorageInventoryWidgetExpanded( centralStorageInventoryWidgetExpanded );
	}
	mCentralStorageInventoryWidgetExpanded = centralStorageInventoryWidgetExpanded;
}

void AKRPlayerState::Server_SetCentralStorageInventoryWidgetExpanded_Implementation( bool centralStorageInventoryWidgetExpanded )
{
	SetCentralStorageInventoryWidgetExpanded( centralStorageInventoryWidgetExpanded );
}

void AKRPlayerState::SetCentralStorageItemPinned( TSubclassOf<UKRItemDescriptor> itemDescriptor, bool pinned )
{
	if( !HasAuthority() )
	{
		Server_SetCentralStorageItemPinned( itemDescriptor, pinned );
	}
	// The call names the wanted state and does not toggle it, so client and server agree
	// afterwards even if one of them already had it.
	SetListed( mCentralStoragePinnedItems, itemDescriptor, pinned );
}

void AKRPlayerState::Server_SetCentralStorageItemPinned_Implementation( TSubclassOf<UKRItemDescriptor> itemDescriptor, bool pinned )
{
	SetCentralStorageItemPinned( itemDescriptor, pinned );
}

void AKRPlayerState::SetItemCategoryCollapsed( TSubclassOf<UKRItemCategory> itemCategory, bool collapsed )
{
	if( !HasAuthority() )
	{
		Server_SetItemCategoryCollapsed( itemCategory, collapsed );
	}
	SetListed( mCollapsedItemCategories, itemCategory, collapsed );
}

void AKRPlayerState::Server_SetItemCategoryCollapsed_Implementation( TSubclassOf<UKRItemCategory> itemCategory, bool collapsed )
{
	SetItemCategoryCollapsed( itemCategory, collapsed );
}

bool AKRPlayerState::IsCentralStorageItemPinned( TSubclassOf<UKRItemDescriptor> itemDescriptor ) const
{
	return mCentralStoragePinnedItems.Contains( itemDescriptor );
}

// ---------------------------------------------------------------------------------------------------------------------
// Map and compass

void AKRPlayerState::SetMapFilter( ERepresentationType representationType, bool visible )
{
	if( !HasAuthority() )
	{
		Server_SetMapFilter( representationType, visible );
	}
	SetTypeVisible( mFilteredOutMapTypes, representationType, visible );
}

void AKRPlayerState::Server_SetMapFilter_Implementation( ERepresentationType representationType, bool visible ) { SetMapFilter( representationType, visible ); }

void AKRPlayerState::SetCompassFilter( ERepresentationType representationType, bool visible )
{
	if( !HasAuthority() )
	{
		Server_SetCompassFilter( representationType, visible );
	}
	SetTypeVisible( mFilteredOutCompassTypes, representationType, visible );
}

void AKRPlayerState::Server_SetCompassFilter_Implementation( ERepresentationType representationType, bool visible )
{
	SetCompassFilter( representationType, visible );
}

void AKRPlayerState::SetMapCategoryCollapsed( ERepresentationType mapCategory, bool collapsed )
{
	if( !HasAuthority() )
	{
		Server_SetMapCategoryCollapsed( mapCategory, collapsed );
	}
	// Unlike the filters, this ignores an unknown type in both directions, whether collapsing or
	// expanding.
	if( IsKnownRepresentationType( mapCategory ) )
	{
		SetListed( mCollapsedMapCategories, mapCategory, collapsed );
	}
}

void AKRPlayerState::Server_SetMapCategoryCollapsed_Implementation( ERepresentationType mapCategory, bool collapsed )
{
	SetMapCategoryCollapsed( mapCategory, collapsed );
}

void AKRPlayerState::SetCustomMapCategoryCollapsed( const FString& customMapCategory, bool collapsed )
{
	if( !HasAuthority() )
	{
		Server_SetCustomMapCategoryCollapsed( customMapCategory, collapsed );
	}
	// Expanding is allowed at all times, so a full list can shrink again. Once the list holds
	// MaxPreferenceEntries names, collapsing another is ignored until one is expanded, and a name
	// that is too long is not stored at all.
	if( !collapsed || ( mCollapsedCustomMapCategories.Num() < MaxPreferenceEntries && customMapCategory.Len() <= MaxMapCategoryNameLength ) )
	{
		// FString compares without regard to case, so "Iron" and "iron" are one category here:
		// collapsing both leaves one entry, and expanding either removes it.
		SetListed( mCollapsedCustomMapCategories, customMapCategory, collapsed );
	}
}

void AKRPlayerState::Server_SetCustomMapCategoryCollapsed_Implementation( const FString& customMapCategory, bool collapsed )
{
	SetCustomMapCategoryCollapsed( customMapCategory, collapsed );
}

// ---------------------------------------------------------------------------------------------------------------------
// Widgets and to-do lists

bool AKRPlayerState::GetWidgetHasBeenOpened( TSubclassOf<UUserWidget> widget, bool& out_openedThisSession ) const
{
	// The two answers are independent. A widget opened in an earlier session and saved then gives
	// true with out_openedThisSession false; one opened now without saving gives false with it
	// true.
	out_openedThisSession = mOpenedWidgetsThisSession.Contains( widget );
	return mOpenedWidgetsPersistent.Contains( widget );
}

void AKRPlayerState::SetWidgetHasBeenOpened( TSubclassOf<UUserWidget> widget, bool save )
{
	if( save )
	{
		AppendPreference( mOpenedWidgetsPersistent, widget );
		if( !HasAuthority() )
		{
			Server_SetWidgetHasBeenOpened( widget );
		}
	}
	// The session list is neither replicated nor handed on by CopyProperties, so a replacement
	// state starts without it.
	AppendPreference( mOpenedWidgetsThisSession, widget );
}

// Writes the saved list directly instead of calling the setter, which would also mark the widget
// as opened in the server's session list.
void AKRPlayerState::Server_SetWidgetHasBeenOpened_Implementation( TSubclassOf<UUserWidget> widget ) { AppendPreference( mOpenedWidgetsPersistent, widget ); }

void AKRPlayerState::SetShoppingListSettings( const FShoppingListSettings& newShoppingListSettings )
{
	if( !HasAuthority() )
	{
		Server_SetShoppingListSettings( newShoppingListSettings );
	}
	// Settings whose size fails the test are dropped whole, and the previous ones stay in force.
	if( AreNumbersFinite( newShoppingListSettings.Size ) )
	{
		mShoppingListSettings = newShoppingListSettings;
	}
}

void AKRPlayerState::Server_SetShoppingListSettings_Implementation( const FShoppingListSettings& newShoppingListSettings )
{
	SetShoppingListSettings( newShoppingListSettings );
}

void AKRPlayerState::SetPrivateTodoList( const FString& newTodoList )
{
	// Cutting comes first, so that the client sends exactly what it stores. The server cuts again
	// when its handler runs the setter; text within the limit passes through unchanged.
	mPrivateTodoList = newTodoList.Left( MaxTodoListLength );
	if( !HasAuthority() )
	{
		Server_SetPrivateTodoList( mPrivateTodoList );
	}
}

void AKRPlayerState::Server_SetPrivateTodoList_Implementation( const FString& newTodoList ) { SetPrivateTodoList( newTodoList ); }

FString AKRPlayerState::GetPublicTodoList() const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	// An empty text can mean that there is no game state yet, not only that the list is empty.
	return GameState ? GameState->GetPublicTodoList() : FString();
}

void AKRPlayerState::SetPublicTodoList( const FString& newTodoList )
{
	const FString TodoList = newTodoList.Left( MaxTodoListLength );
	// A client shows its own text at once instead of waiting for the server. With authority this
	// step is not needed, because the server call below runs on the spot and passes the text to
	// the game state.
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ); GameState && !HasAuthority() )
	{
		GameState->SetLocalPublicTodoList( TodoList );
	}
	// The request goes through this state because a client can call the server only on an actor
	// that its connection owns, which the game state is not.
	Server_SetPublicTodoList( TodoList );
}

void AKRPlayerState::Server_SetPublicTodoList_Implementation( const FString& newTodoList )
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->Server_SetPublicTodoList( newTodoList.Left( MaxTodoListLength ) );
	}
}

void AKRPlayerState::Client_UpdatePublicTodoList_Implementation( const FString& updatedTodoList )
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetLocalPublicTodoList( updatedTodoList );
	}
	// Listeners are told after the local copy is written, so one that calls GetPublicTodoList in
	// response reads the new text.
	mOnPublicTodoListUpdated.Broadcast();
}

// ---------------------------------------------------------------------------------------------------------------------
// The shop

bool AKRPlayerState::IsShopFavorite( TSubclassOf<UKRSchematic> schematic ) const { return mFavoriteShopSchematics.Contains( schematic ); }

// Saving the same schematic again keeps a single entry, so one call to RemoveAsShopFavorite is
// enough to take it off.
void AKRPlayerState::SaveAsShopFavorite( TSubclassOf<UKRSchematic> schematic ) { mFavoriteShopSchematics.AddUnique( schematic ); }

void AKRPlayerState::RemoveAsShopFavorite( TSubclassOf<UKRSchematic> schematic ) { mFavoriteShopSchematics.Remove( schematic ); }

// The caller gets a copy, so edits to it take effect only when passed to SetShoppingCart, which
// replaces the whole cart and does not merge. The cart is not replicated and stays on the machine
// that set it.
TMap<TSubclassOf<UKRSchematic>, int32> AKRPlayerState::GetShoppingCart() const { return mShoppingCart; }

void AKRPlayerState::SetShoppingCart( const TMap<TSubclassOf<UKRSchematic>, int32>& shoppingCart ) { mShoppingCart = shoppingCart; }
