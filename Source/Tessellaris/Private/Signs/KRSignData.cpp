/*
 * Reduces the content of a sign to one hash for telling changes of its look, and reads layouts
 * that were saved as another property type.
 */
#include "Signs/KRSignData.h"

#include "Misc/Crc.h"
#include "Signs/KRSignPrefabWidget.h"
#include "Signs/KRSignTypeDescriptor.h"
#include "UObject/PropertyTag.h"

#include <bit>

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignData )

uint32 FPrefabSignData::GetGUID() const
{
	const auto HashText = []( const FString& text ) { return FCrc::Strihash_DEPRECATED( *text ); };
	const auto HashColor = []( const FLinearColor& color ) { return FCrc::MemCrc_DEPRECATED( &color, sizeof( color ) ); };

	const FSoftObjectPath& Path = PrefabLayout.ToSoftObjectPath();
	const uint32 Asset = HashCombineFast( GetTypeHash( Path.GetLongPackageFName() ), GetTypeHash( Path.GetAssetFName() ) );
	const uint32 Layout = HashCombine( HashCombine( 0, Asset ), HashText( Path.GetSubPathString() ) );

	// The texts are hashed with their case, or a sign whose text changes only in case would keep its old face.
	uint32 Texts = 0;
	// HashCombine depends on order, so the same texts added to the map in another order can give
	// another hash.
	for( const auto& [ Name, Text ] : TextElementData )
	{
		Texts = HashCombine( HashCombine( FCrc::StrCrc32( *Text ), HashText( Name ) ), Texts );
	}
	uint32 Icons = 0;
	for( const auto& [ Name, IconID ] : IconElementData )
	{
		Icons = HashCombine( HashCombine( static_cast<uint32>( IconID ), HashText( Name ) ), Icons );
	}

	const uint32 Front = HashCombine( HashCombine( Layout, Texts ), HashCombine( Icons, HashColor( ForegroundColor ) ) );
	// The bits of the two numbers are hashed, as a conversion to integer would turn both 0.25 and
	// 0.75 into 0.
	const uint32 Back = HashCombine( HashCombine( HashColor( BackgroundColor ), HashColor( AuxiliaryColor ) ),
		HashCombine( std::bit_cast<uint32>( Emissive ), std::bit_cast<uint32>( Glossiness ) ) );
	// An address goes into the hash, so the result holds only within this run of the program and
	// must not be saved or compared between machines.
	return HashCombine( HashCombine( Front, Back ), PointerHash( SignTypeDesc.Get() ) );
}

bool FKRSignPrefabLayoutWidgetConversionHelper::SerializeFromMismatchedTag( const FPropertyTag& tag, FArchive& ar )
{
	// Returning true tells the loader that the value has been read from the archive; false makes
	// it skip the value.
	if( tag.Type == FName( TEXT( "SoftObjectProperty" ) ) )
	{
		ar << PrefabLayoutWidget;
		return true;
	}
	if( tag.Type == FName( TEXT( "ObjectProperty" ) ) )
	{
		UObject* Layout = nullptr;
		ar << Layout;
		PrefabLayoutWidget = FSoftObjectPath( Layout );
		return true;
	}
	return false;
}
