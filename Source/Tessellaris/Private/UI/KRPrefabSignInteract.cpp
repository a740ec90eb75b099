/*
 * Lists the layouts that the sign's type descriptor offers. Without a sign or a type the array is
 * left as it was; otherwise its contents are replaced.
 */
#include "UI/KRPrefabSignInteract.h"

#include "Signs/KRSignInterface.h"
#include "Signs/KRSignPrefabWidget.h"
#include "Signs/KRSignTypeDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPrefabSignInteract )

void UKRPrefabSignInteract::GetAvailablePrefabLayouts( TArray<TSoftClassPtr<UUserWidget>>& out_prefabLayouts ) const
{
	UObject* const Sign = mSign.Get();
	if( !Sign || !Sign->GetClass()->ImplementsInterface( UKRSignInterface::StaticClass() ) )
	{
		return;
	}
	const UKRSignTypeDescriptor* const SignType = UKRSignTypeDescriptor::GetDefaults( IKRSignInterface::Execute_GetSignTypeDescriptor( Sign ) );
	if( !SignType )
	{
		return;
	}
	out_prefabLayouts.Empty();
	for( const TSoftClassPtr<UKRSignPrefabWidget>& Layout : SignType->GetPrefabArray() )
	{
		// Only the path is carried over, so no layout is loaded here.
		out_prefabLayouts.Add( TSoftClassPtr<UUserWidget>( Layout.ToSoftObjectPath() ) );
	}
}
