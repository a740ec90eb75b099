/*
 * Answers which keys an input action is bound to, and which other actions share a key. The first
 * query loads the input mapping contexts and caches their default mappings by action, then
 * context, then mappable name. Forward lookups pick a default mapping from this cache and let the
 * player's own key from the settings replace it. The reverse lookup runs the forward one on each
 * named mapping, so customised keys take part in the overlap check too.
 */
#include "Input/KRPlayerInput.h"

#include "InputMappingContext.h"
#include "LoadAssets.h"
#include "Settings/KRGameUserSettings.h"

// An unknown name, NAME_None included, falls back to the default mapping of the context.
FEnhancedActionKeyMapping FKRCachedActionMapping::FindMappingForActionName( FName mappableName ) const
{
	const FEnhancedActionKeyMapping* const Named = MappingsByPlayerMappableName.Find( mappableName );
	return Named ? *Named : DefaultKeyMapping;
}

void UKRPlayerInput::TryCacheDefaultKeyMappings() const
{
	// The empty map is the mark for a cache not yet built. If no context maps an action it stays
	// empty, and the next query loads the assets again.
	if( mDefaultKeyMappings.IsEmpty() )
	{
		for( UInputMappingContext* const Context : LoadAssetsOfClass<UInputMappingContext>() )
		{
			GatherKeyMappingsFromInputContext( Context );
		}
	}
}

void UKRPlayerInput::GatherKeyMappingsFromInputContext( UInputMappingContext* context ) const
{
	// Rooted contexts are not garbage collected, so the pointers that serve as cache keys stay
	// valid.
	context->AddToRoot();
	for( const FEnhancedActionKeyMapping& Mapping : context->GetMappings() )
	{
		if( !Mapping.Action )
		{
			continue;
		}
		// Added before the name is checked, so an action with just gamepad or unnamed mappings is
		// still found in the cache.
		FKRCachedActionMapping& Cached = mDefaultKeyMappings.FindOrAdd( Mapping.Action ).Mappings.FindOrAdd( context );
		const FName Name = Mapping.GetMappingName();
		// Gamepad keys stay out of the named mappings, so one that shares its name with a keyboard
		// mapping cannot replace it.
		if( !Name.IsNone() && !Mapping.Key.IsGamepadKey() )
		{
			mInputActionNameLookupMap.Add( Name, Mapping.Action );
			Cached.MappingsByPlayerMappableName.Add( Name, Mapping );
		}
		// Set for each mapping, so the last one in the context wins, gamepad keys included. If a
		// context maps a named action to W and then to a gamepad stick, the name finds W and the
		// fallback is the stick.
		Cached.DefaultKeyMapping = Mapping;
	}
}

void UKRPlayerInput::GetActionMappings( APlayerController* playerController, TArray<FEnhancedActionKeyMapping>& out_KeyMappings )
{
	if( const UKRPlayerInput* const Input = Get( playerController ) )
	{
		Input->Native_GetActionMappings( out_KeyMappings );
	}
}

const UInputAction* UKRPlayerInput::FindActionByMappableActionName( FName actionName ) const
{
	TryCacheDefaultKeyMappings();
	// Null for an unknown name. The lookups below accept that, as null actions are never cached.
	return mInputActionNameLookupMap.FindRef( actionName );
}

bool UKRPlayerInput::FindDefaultKeyMappingForInputAction( const UInputAction* inputAction, FName mappableName, const UInputMappingContext* context,
	bool searchAllContexts, FEnhancedActionKeyMapping& out_mapping, const UInputMappingContext** out_context ) const
{
	TArray<const UInputMappingContext*> Contexts;
	if( !FindAllMappedContextsForInputAction( inputAction, Contexts ) )
	{
		return false;
	}

	// Cannot fail, because the action was just found in the cache.
	const FKRCachedActionMappingContextMap& Cached = mDefaultKeyMappings.FindChecked( inputAction );
	if( !Contexts.Contains( context ) )
	{
		if( !searchAllContexts )
		{
			return false;
		}
		// When the given context does not map the action, one that knows the name is preferred,
		// then the first. Contexts[ 0 ] exists, since an action enters the cache together with a
		// context.
		const UInputMappingContext* const* const WithName = Contexts.FindByPredicate(
			[ & ]( const UInputMappingContext* each ) { return Cached.Mappings.FindChecked( each ).MappingsByPlayerMappableName.Contains( mappableName ); } );
		context = WithName ? *WithName : Contexts[ 0 ];
	}

	out_mapping = Cached.Mappings.FindChecked( context ).FindMappingForActionName( mappableName );
	if( out_context )
	{
		*out_context = context;
	}
	return true;
}

bool UKRPlayerInput::GetCurrentMappingForInputAction(
	const UInputAction* inputAction, FKey& out_key, TArray<FKey>* out_modifierKeys, FName mappableName, const UInputMappingContext* context ) const
{
	FEnhancedActionKeyMapping Mapping;
	const UInputMappingContext* FoundContext = nullptr;
	if( !FindDefaultKeyMappingForInputAction( inputAction, mappableName, context, true, Mapping, &FoundContext ) )
	{
		return false;
	}

	const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
	FKRCustomInputActionMapping Custom;
	// The settings are keyed by mapping name, so an unnamed mapping keeps its default key.
	const bool IsCustom = Settings && !Mapping.GetMappingName().IsNone() && Settings->GetPlayerMappedKey( Mapping.GetMappingName(), Custom );
	out_key = IsCustom ? Custom.PrimaryKey : Mapping.Key;
	if( !out_modifierKeys )
	{
		return true;
	}
	if( IsCustom )
	{
		*out_modifierKeys = Custom.ModifierKeys;
		return true;
	}

	// A default mapping holds its modifiers as chord triggers. Each chord action is resolved to
	// its own current key: LeftControl is added, Q is not, being no modifier. Passing null for the
	// modifiers makes the inner call return before this loop, so the recursion ends after one
	// level. Keys are appended here, while the custom branch replaces the array, so callers should
	// pass an empty one.
	for( const UInputTrigger* const Trigger : Mapping.Triggers )
	{
		const UInputTriggerChordAction* const Chord = Cast<UInputTriggerChordAction>( Trigger );
		FKey ChordKey;
		if( Chord && GetCurrentMappingForInputAction( Chord->ChordAction, ChordKey, nullptr, NAME_None, FoundContext ) && ChordKey.IsModifierKey() )
		{
			out_modifierKeys->Add( ChordKey );
		}
	}
	return true;
}

bool UKRPlayerInput::GetCurrentMappingForAction( FName actionName, FKey& out_key, TArray<FKey>& out_modifierKeys ) const
{
	return GetCurrentMappingForInputAction( FindActionByMappableActionName( actionName ), out_key, &out_modifierKeys, actionName, nullptr );
}

void UKRPlayerInput::FindKeysMappedTo(
	const FKey& key, const TArray<FKey>& modifierKeys, TMap<const UInputMappingContext*, TArray<FEnhancedActionKeyMapping>>& out_mappings ) const
{
	TryCacheDefaultKeyMappings();
	for( const auto& [ Action, ByContext ] : mDefaultKeyMappings )
	{
		for( const auto& [ Context, Cached ] : ByContext.Mappings )
		{
			for( const auto& [ Name, Mapping ] : Cached.MappingsByPlayerMappableName )
			{
				FKey CurrentKey;
				TArray<FKey> CurrentModifiers;
				// The arrays are compared in order, so the same modifiers listed in another order
				// do not match.
				if( GetCurrentMappingForInputAction( Action, CurrentKey, &CurrentModifiers, Name, Context ) && CurrentKey == key
					&& CurrentModifiers == modifierKeys )
				{
					// Adds the default mapping, whose Key may differ from the key searched for if
					// the player has changed it.
					out_mappings.FindOrAdd( Context ).AddUnique( Mapping );
				}
			}
		}
	}
}

bool UKRPlayerInput::GetOverlappingEnhancedKeyMappings( const UInputAction* inputAction, const FKey& key, const TArray<FKey>& modifierKeys,
	TArray<FEnhancedActionKeyMapping>& out_sameContext, TArray<FEnhancedActionKeyMapping>& out_otherContext ) const
{
	TArray<const UInputMappingContext*> OwnContexts;
	// An action without cached contexts leaves this empty, and each overlap then counts as one in
	// another context.
	FindAllMappedContextsForInputAction( inputAction, OwnContexts );
	TMap<const UInputMappingContext*, TArray<FEnhancedActionKeyMapping>> Bound;
	FindKeysMappedTo( key, modifierKeys, Bound );

	for( const auto& [ Context, Mappings ] : Bound )
	{
		for( const FEnhancedActionKeyMapping& Mapping : Mappings )
		{
			if( Mapping.Action != inputAction )
			{
				( OwnContexts.Contains( Context ) ? out_sameContext : out_otherContext ).AddUnique( Mapping );
			}
		}
	}
	// A mapping found in both kinds of context is reported as one of another context.
	out_sameContext.RemoveAll( [ &out_otherContext ]( const FEnhancedActionKeyMapping& mapping ) { return out_otherContext.Contains( mapping ); } );
	// True if anything uses the key, the action itself included; both lists can then be empty.
	return !Bound.IsEmpty();
}

bool UKRPlayerInput::GetOverlappingEnhancedKeyMappings( FName actionName, const FKey& key, const TArray<FKey>& modifierKeys,
	TArray<FEnhancedActionKeyMapping>& out_sameContext, TArray<FEnhancedActionKeyMapping>& out_otherContext ) const
{
	const UInputAction* const Action = FindActionByMappableActionName( actionName );
	return Action && GetOverlappingEnhancedKeyMappings( Action, key, modifierKeys, out_sameContext, out_otherContext );
}

bool UKRPlayerInput::FindAllMappedContextsForInputAction( const UInputAction* inputAction, TArray<const UInputMappingContext*>& out_contexts ) const
{
	TryCacheDefaultKeyMappings();
	const FKRCachedActionMappingContextMap* const Cached = mDefaultKeyMappings.Find( inputAction );
	if( !Cached )
	{
		return false;
	}
	// Cleared after the lookup, so a failed call leaves the caller's array untouched.
	out_contexts.Reset();
	for( const auto& Entry : Cached->Mappings )
	{
		out_contexts.Add( Entry.Key );
	}
	return true;
}
