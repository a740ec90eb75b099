/*
 * Turns actions, keys and tags into the texts and textures that the interface shows. Key names go
 * through DescribeKeysOfAction, which asks the player's UKRPlayerInput for the current mapping, so
 * that the text follows what the player has bound. Textures and paddings come from the defaults of
 * UKRInputSettings. A failed lookup does not stop the caller: it gives a placeholder, unchanged or
 * empty text, null, false or a default value.
 */
#include "Input/KRInputLibrary.h"

#include "Blueprint/UserWidget.h"
#include "Components/InputComponent.h"
#include "Engine/Texture2D.h"
#include "GameFramework/PlayerController.h"
#include "Input/KRInputMappingContext.h"
#include "Input/KRPlayerInput.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInputLibrary )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInputMappingContext )

/** Returns the modifiers and the key of an action, joined by plus signs. */
static FString DescribeKeysOfAction( const UKRPlayerInput& input, const FString& actionName, bool abbreviateKeyNames )
{
	FKey PrimaryKey;
	TArray<FKey> Keys;
	// An FName cannot hold NAME_SIZE characters or more. The name may come from between the braces
	// of any text, so its length is tested before the FName is made.
	if( actionName.Len() >= NAME_SIZE || !input.GetCurrentMappingForAction( FName( *actionName ), PrimaryKey, Keys ) )
	{
		return FString::Printf( TEXT( "UNKNOWN KEY(%s)" ), *actionName );
	}
	// The primary key is added last, so that the modifiers come first, as in "Left Ctrl + X".
	Keys.Add( PrimaryKey );

	TArray<FString> Names;
	for( const FKey& Key : Keys )
	{
		Names.Add( ( abbreviateKeyNames ? UKRInputLibrary::GetAbbreviatedKeyName( Key ) : Key.GetDisplayName() ).ToString() );
	}
	return FString::Join( Names, TEXT( " + " ) );
}

FText UKRInputLibrary::GetAbbreviatedKeyName( const FKey& key )
{
	// Maps keys to entries of the string table, not to finished texts, so that the short names can
	// be localized.
	static const TMap<FKey, const TCHAR*> ShortNames = {
		{ EKeys::LeftMouseButton, TEXT( "Keyname/LeftMouseButtonShort" ) },
		{ EKeys::RightMouseButton, TEXT( "Keyname/RightMouseButtonShort" ) },
		{ EKeys::MiddleMouseButton, TEXT( "Keyname/MiddleMouseButtonShort" ) },
		{ EKeys::MouseScrollUp, TEXT( "Keyname/ScrollUp" ) },
		{ EKeys::MouseScrollDown, TEXT( "Keyname/ScrollDown" ) },
		{ EKeys::ThumbMouseButton, TEXT( "Keyname/MouseThumbButtonBack" ) },
		{ EKeys::ThumbMouseButton2, TEXT( "Keyname/MouseThumbButtonForward" ) },
	};
	// FindRef gives null for a key that is not in the map, and such a key keeps its ordinary
	// display name.
	const TCHAR* const Entry = ShortNames.FindRef( key );
	return Entry ? FText::FromStringTable( TEXT( "OptionsInputs_Data" ), Entry ) : key.GetDisplayName();
}

FText UKRInputLibrary::GetInputActionNameAsText( APlayerController* playerController, const FName& inActionName, bool abbreviateKeyNames )
{
	if( !IsValid( playerController ) )
	{
		UE_LOG( LogInput, Warning, TEXT( "UKRInputLibrary::GetInputActionNameAsText: Invalid PlayerController." ) );
		return FText::GetEmpty();
	}
	const UKRPlayerInput* const Input = UKRPlayerInput::Get( playerController );
	return IsValid( Input ) ? FText::FromString( DescribeKeysOfAction( *Input, inActionName.ToString(), abbreviateKeyNames ) ) : FText::GetEmpty();
}

FText UKRInputLibrary::FormatStringWithInputActionNames( APlayerController* playerController, const FText& textToFormat, bool abbreviateKeyNames )
{
	FString Text = textToFormat.ToString();
	if( !playerController )
	{
		UE_LOG( LogInput, Warning, TEXT( "UKRInputLibrary::FormatStringWithInputActionNames: Invalid PlayerController." ) );
		return FText::FromString( Text );
	}

	const UKRPlayerInput* const Input = UKRPlayerInput::Get( playerController );
	int32 Open = INDEX_NONE;
	int32 Close = INDEX_NONE;
	// Each pass replaces the first pair of braces. In "Press {Jump}" the braces are at 6 and 11,
	// so the four characters from 7 on name the action. The loop ends when either brace is missing
	// or the first closing one comes before the first opening one.
	while( Text.FindChar( TEXT( '{' ), Open ) && Text.FindChar( TEXT( '}' ), Close ) && Close > Open )
	{
		// Without a player input, the braces and the name between them are removed and nothing
		// takes their place.
		const FString Keys = Input ? DescribeKeysOfAction( *Input, Text.Mid( Open + 1, Close - Open - 1 ), abbreviateKeyNames ) : FString();
		Text = Text.Left( Open ) + Keys + Text.Mid( Close + 1 );
	}
	return FText::FromString( Text );
}

FInputActionKeyMapping UKRInputLibrary::GetKeyMappingForAction( APlayerController* playerController, FName inAction, bool getGamepadKey )
{
	if( playerController && playerController->PlayerInput )
	{
		for( const FInputActionKeyMapping& Mapping : playerController->PlayerInput->ActionMappings )
		{
			// The first mapping that fits is returned, so the order of ActionMappings decides if
			// an action has several keys of the same kind.
			if( Mapping.ActionName == inAction && Mapping.Key.IsGamepadKey() == getGamepadKey )
			{
				return Mapping;
			}
		}
	}
	UE_LOG( LogInput, Log, TEXT( "No action mapping for action %s was found" ), *inAction.ToString() );
	// The caller gets a mapping with default values, whose key is not valid.
	return FInputActionKeyMapping();
}

UTexture2D* UKRInputLibrary::GetTextureFromKey( const FKey& key )
{
	FKRKeyTextureBinding Binding;
	return GetKeyTextureBinding( key, Binding ) ? Binding.TexturePrimary.Get() : nullptr;
}

UTexture2D* UKRInputLibrary::GetTextureFromTag( const FGameplayTag& tag )
{
	FKRTagTextureBinding Binding;
	return GetDefault<UKRInputSettings>()->GetTagTextureBinding( tag, Binding ) ? Binding.TexturePrimary.Get() : nullptr;
}

bool UKRInputLibrary::GetTexturePaddingFromKey( const FKey& key, FMargin& out_Padding )
{
	FKRKeyTextureBinding Binding;
	// On failure out_Padding keeps the value the caller gave it.
	if( !GetKeyTextureBinding( key, Binding ) )
	{
		return false;
	}
	out_Padding = Binding.InternalPaddingPrimary;
	return true;
}

FMargin UKRInputLibrary::GetReferenceKeyTexturePadding()
{
	FMargin Padding;
	// The result is ignored on purpose: without a binding for this key, the padding stays at zero.
	GetTexturePaddingFromKey( FKey( FGamepadKeyNames::FaceButtonBottom ), Padding );
	return Padding;
}

FMargin UKRInputLibrary::GetKeyVariantTexturePadding() { return GetDefault<UKRInputSettings>()->mVariantTexturePadding; }

bool UKRInputLibrary::GetKeyTextureBinding( const FKey& key, FKRKeyTextureBinding& out_Binding )
{
	return GetDefault<UKRInputSettings>()->GetKeyTextureBinding( key, out_Binding );
}

TSoftObjectPtr<UInputAction> UKRInputLibrary::FindInputActionByTag( const FGameplayTag& tag )
{
	// A tag without an action gives a null pointer and no message.
	return TSoftObjectPtr<UInputAction>( GetDefault<UKRInputSettings>()->GetInputActionForTag( tag ) );
}

void UKRInputLibrary::ClearBindingsForWidget( UUserWidget* widget )
{
	const APlayerController* const Controller = widget ? widget->GetOwningPlayer() : nullptr;
	if( Controller && Controller->InputComponent )
	{
		// Only the bindings made for this widget go; those of other objects on the same input
		// component stay.
		Controller->InputComponent->ClearBindingsForObject( widget );
	}
}
