#include "UI/KRSSearchableComboBox.h"

#include "Framework/Application/SlateApplication.h"

static void RestoreFocusToComboBox( FSlateUser& user, const TSharedRef<SWidget>& comboBox )
{
	if( user.HasFocusedDescendants( comboBox ) )
	{
		user.SetFocus( comboBox, EFocusCause::SetDirectly );
	}
}

void KRSSearchableComboBox::OnMenuOpenChanged( bool isOpen )
{
	if( !isOpen )
	{
		FSlateApplication::Get().ForEachUser( [ Self = AsShared() ]( FSlateUser& user ) { RestoreFocusToComboBox( user, Self ); } );
	}
}
