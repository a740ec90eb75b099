/*
 * Decides whether one attachment point may snap to another: the point asks the default object of
 * its type, which accepts untyped targets, its own class, types with the same native parent and
 * the types it lists.
 */
#include "Buildables/KRAttachmentPoint.h"

#include "GameFramework/Actor.h"
#include "UObject/UObjectHash.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAttachmentPoint )

bool FKRAttachmentPoint::CanAttachTo( const FKRAttachmentPoint& other ) const
{
	if( this == &other )
	{
		return false;
	}
	return !IsValid( Type.Get() ) || Type.GetDefaultObject()->CanAttach( *this, other );
}

bool UKRAttachmentPointType::CanAttach_Implementation( const FKRAttachmentPoint& point, const FKRAttachmentPoint& targetPoint ) const
{
	UClass* const TargetType = targetPoint.Type.Get();
	if( !IsValid( TargetType ) || TargetType == GetClass() )
	{
		return true;
	}
	const UClass* const NativeType = GetParentNativeClass( GetClass() );
	// Sharing only the common base class says nothing about two types, so that match does not
	// count.
	if( NativeType != UKRAttachmentPointType::StaticClass() && NativeType == GetParentNativeClass( TargetType ) )
	{
		return true;
	}
	return mAllowedAttachmentPointSnapTypes.Contains( targetPoint.Type );
}
