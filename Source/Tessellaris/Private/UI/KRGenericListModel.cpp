/*
 * Holds the entries of a generic list for the UI, each a descriptor that pairs a widget class with
 * an object. The entry model's setters notify bound views only when a value really changes, while
 * the list is announced once per refill.
 */
#include "UI/KRGenericListModel.h"

#include "Blueprint/UserWidget.h"
#include "Engine/Texture2D.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGenericListModel )

// Unwraps a descriptor to the object it carries; other objects, and descriptors without a valid
// one, are tested as they are. The result is null if the type does not fit.
UObject* UKRGenericListItemDescriptor::CastGenericListItemDescriptor( UObject* InObject, UClass* ToClass )
{
	const UKRGenericListItemDescriptor* const Descriptor = Cast<UKRGenericListItemDescriptor>( InObject );
	UObject* const Object = IsValid( Descriptor ) && IsValid( Descriptor->mObject ) ? Descriptor->mObject.Get() : InObject;
	return IsValid( Object ) && ToClass && Object->IsA( ToClass ) ? Object : nullptr;
}

void UKRGenericListEntryModel::SetTitle( const FText& InTitle ) { UE_MVVM_SET_PROPERTY_VALUE( Title, InTitle ); }

void UKRGenericListEntryModel::SetBody( const FText& InBody ) { UE_MVVM_SET_PROPERTY_VALUE( Body, InBody ); }

void UKRGenericListEntryModel::SetIcon( const TSoftObjectPtr<UTexture2D>& InIcon ) { UE_MVVM_SET_PROPERTY_VALUE( Icon, InIcon ); }

void UKRGenericListEntryModel::SetInnerInfo( UKRGenericListEntryModel* InInner ) { UE_MVVM_SET_PROPERTY_VALUE( InnerInfo, InInner ); }

void UKRGenericListEntryModel::SetIsVisible( bool bInIsVisible ) { UE_MVVM_SET_PROPERTY_VALUE( bIsVisible, bInIsVisible ); }

void UKRGenericListModel::AddListEntry( const TSoftClassPtr<UUserWidget>& widgetClass, UObject* object )
{
	UKRGenericListItemDescriptor* const Entry = NewObject<UKRGenericListItemDescriptor>( this );
	Entry->mWidgetClass = widgetClass.LoadSynchronous();
	Entry->mObject = object;
	mListEntries.Add( Entry );
}

// The callback is expected to call AddListEntry, which does not notify. Refilling an empty list
// with nothing stays silent.
void UKRGenericListModel::RefillList( TFunctionRef<void()> addEntries )
{
	const bool HadEntries = !mListEntries.IsEmpty();
	mListEntries.Reset();
	addEntries();
	if( HadEntries || !mListEntries.IsEmpty() )
	{
		UE_MVVM_BROADCAST_FIELD_VALUE_CHANGED( mListEntries );
	}
}
