/*
 * Turns changed game rules into text and back, in two forms. The map form holds one readable text
 * per rule key; the string form joins "key=value" entries with commas, each value being a Base64
 * encoded FVariant. Both writers start from GetChangedRules, and both readers take the expected
 * type from the rule's default value. The map reader stops at SetValue, while the string reader
 * forces its values and then calls ApplyChanges.
 */
#include "Settings/KRAdvancedGameSettings.h"

#include "KRLogCategories.h"
#include "Misc/Base64.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Settings/KRUserSettingApplyType.h"

namespace
{
	TArray<UKRUserSettingApplyType*> GetChangedRules( const IKRAdvancedGameSettingsInterface& Rules )
	{
		TArray<UKRUserSettingApplyType*> Changed;
		// If the only change is a StartingTier of 1, this is false and nothing is written. Once
		// another rule passes the check, each rule that differs from its default is listed,
		// StartingTier included.
		if( Rules.HasChangesThatShouldEnableCreativeMode() )
		{
			Rules.GetAllUserSettings( Changed );
			Changed.RemoveAll( []( const UKRUserSettingApplyType* Rule ) { return Rule->GetDisplayValue() == Rule->GetDefaultValue(); } );
		}
		return Changed;
	}

	// Value is taken as a copy because the archive operator needs an object it may modify.
	FString EncodeValue( FVariant Value )
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer( Bytes );
		Writer << Value;
		return FBase64::Encode( Bytes );
	}

	/** False for what is not exactly a value of the type: the text comes from outside. */
	bool DecodeValue( const FString& Text, EVariantTypes Type, FVariant& OutValue )
	{
		TArray<uint8> Bytes;
		if( !FBase64::Decode( Text, Bytes ) )
		{
			return false;
		}
		FMemoryReader Reader( Bytes );
		FVariant Value;
		Reader << Value;
		// The stored type must match before ConvertValue is asked, so a value of another type is
		// refused even where a conversion exists.
		return !Reader.IsError() && Value.GetType() == Type && UKRUserSettingApplyType::ConvertValue( Value, Type, OutValue );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Map of texts

void IKRAdvancedGameSettingsInterface::SerializeSettingsToMap( TMap<FString, FString>& out_settings ) const
{
	for( const UKRUserSettingApplyType* Rule : GetChangedRules( *this ) )
	{
		out_settings.Add( Rule->GetKey(), UKRUserSettingApplyType::VariantAsString( Rule->GetDisplayValue() ) );
	}
}

void IKRAdvancedGameSettingsInterface::ApplySettingsFromMap( const TMap<FString, FString>& settings )
{
	for( const auto& [ Key, Text ] : settings )
	{
		UKRUserSettingApplyType* const Rule = FindUserSetting( Key );
		FVariant Value;
		// An unknown key or a text that does not convert is passed over without a message.
		if( Rule && UKRUserSettingApplyType::StringAsVariant( Text, Rule->GetDefaultValue().GetType(), Value ) )
		{
			Rule->SetValue( Value );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// One text

FString IKRAdvancedGameSettingsInterface::SerializeSettingsToString() const
{
	FString Text;
	for( const UKRUserSettingApplyType* Rule : GetChangedRules( *this ) )
	{
		Text += FString::Printf( TEXT( "%s=%s," ), *Rule->GetKey(), *EncodeValue( Rule->GetDisplayValue() ) );
	}
	Text.RemoveFromEnd( TEXT( "," ) );
	return Text;
}

void IKRAdvancedGameSettingsInterface::DeserializeSettingsFromString( const FString& settings )
{
	TArray<FString> Entries;
	settings.ParseIntoArray( Entries, TEXT( "," ), true );
	for( const FString& Entry : Entries )
	{
		TArray<FString> Pieces;
		// Base64 padding also consists of "=", but empty pieces are culled: "Key=AB==" gives "Key"
		// and "AB", still two pieces.
		Entry.ParseIntoArray( Pieces, TEXT( "=" ), true );
		UKRUserSettingApplyType* const Rule = Pieces.Num() == 2 ? FindUserSetting( Pieces[ 0 ] ) : nullptr;
		FVariant Value;
		if( !Rule || !DecodeValue( Pieces[ 1 ], Rule->GetDefaultValue().GetType(), Value ) )
		{
			UE_LOG( LogUserSetting, Warning, TEXT( "The session's rules: '%s' is skipped, it is %s" ), *Entry.Left( 100 ),
				Rule ? TEXT( "no value of this rule" ) : TEXT( "no known rule" ) );
			continue;
		}
		Rule->ForceSetValue( Value, true );
	}
	// Runs once after the loop, so the accepted rules are applied together.
	ApplyChanges();
}
