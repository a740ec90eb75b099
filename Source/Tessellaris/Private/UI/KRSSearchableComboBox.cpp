/*
 * Builds a combo button whose menu shows a search field above a single-selection list, and reports
 * the option that the user commits. Two selections run side by side: the list's own one is the
 * highlight, which the arrow keys may move, and SelectedItem is what has been committed. A list
 * selection that is not navigation goes through OnSelectionChanged_Internal, which stores it,
 * reports it and closes the menu. Searching leaves the options alone and collapses the rows that
 * do not match.
 */
#include "UI/KRSSearchableComboBox.h"

#include "Framework/Application/SlateApplication.h"
#include "Widgets/Input/SComboBox.h"
#include "Widgets/Layout/SBox.h"
#include "Widgets/SBoxPanel.h"
#include "Widgets/Text/STextBlock.h"

#define LOCTEXT_NAMESPACE "SSearchableComboBox"

void KRSSearchableComboBox::Construct( const FArguments& arguments )
{
	check( arguments._ComboBoxStyle && arguments._OptionsSource );
	ItemStyle = arguments._ItemStyle;
	OnSelectionChanged = arguments._OnSelectionChanged;
	OnGenerateWidget = arguments._OnGenerateWidget;
	OnComboBoxOpening = arguments._OnComboBoxOpening;
	OptionsSource = arguments._OptionsSource;
	CustomScrollbar = arguments._CustomScrollbar;

	SAssignNew( SearchField, SEditableTextBox )
		.HintText( FText::AsCultureInvariant( TEXT( "Search" ) ) )
		.OnTextChanged( this, &KRSSearchableComboBox::OnSearchTextChanged );
	SAssignNew( ComboListView, SComboListType )
		.ListItemsSource( OptionsSource )
		.OnGenerateRow( this, &KRSSearchableComboBox::GenerateMenuItemRow )
		.OnSelectionChanged( this, &KRSSearchableComboBox::OnSelectionChanged_Internal )
		.SelectionMode( ESelectionMode::Single )
		.ExternalScrollbar( CustomScrollbar );

	// clang-format off
	const TSharedRef<SWidget> Menu = SNew( SBox )
		.MaxDesiredHeight( arguments._MaxListHeight )
		[
			SNew( SVerticalBox )
			+ SVerticalBox::Slot().AutoHeight()[ SearchField.ToSharedRef() ]
			+ SVerticalBox::Slot().FillHeight( 1.f )[ ComboListView.ToSharedRef() ]
		];
	// clang-format on

	TSharedPtr<SWidget> ButtonContent = arguments._Content;
	// Either form of missing content would leave an empty button, so a red text takes its place.
	if( !ButtonContent || ButtonContent == SNullWidget::NullWidget )
	{
		ButtonContent = SNew( STextBlock ).Text( LOCTEXT( "ContentWarning", "No Content Provided" ) ).ColorAndOpacity( FSlateColor( FLinearColor::Red ) );
	}
	const FComboButtonStyle& ComboButtonStyle = arguments._ComboBoxStyle->ComboButtonStyle;
	SComboButton::Construct( SComboButton::FArguments()
			.ComboButtonStyle( &ComboButtonStyle )
			.ButtonStyle( arguments._ButtonStyle ? arguments._ButtonStyle : &ComboButtonStyle.ButtonStyle )
			.Method( arguments._Method )
			.ButtonContent( ButtonContent.ToSharedRef() )
			.MenuContent( Menu )
			.HasDownArrow( arguments._HasDownArrow )
			.ContentPadding( arguments._ContentPadding )
			.ForegroundColor( arguments._ForegroundColor )
			.OnMenuOpenChanged( this, &KRSSearchableComboBox::OnMenuOpenChanged )
			.IsFocusable( true ) );
	// Opening the menu focuses the list and not the search field, so the arrow keys work at once.
	SetMenuContentWidgetToFocus( ComboListView );

	SelectedItem = arguments._InitiallySelectedItem;
	if( SelectedItem )
	{
		// Marks the option without signalling a change, so the initial selection is not reported.
		ComboListView->Private_SetItemSelection( SelectedItem, true );
	}
}

void KRSSearchableComboBox::SetSelectedItem( TSharedPtr<FString> item )
{
	if( item )
	{
		// The default select info is Direct, so this counts as a commit: a new item is reported
		// and the menu closes.
		ComboListView->SetSelection( item );
	}
	else
	{
		ClearSelection();
	}
}

void KRSSearchableComboBox::ClearSelection() { ComboListView->ClearSelection(); }

void KRSSearchableComboBox::RefreshOptions()
{
	// The list commits null when its selection has left the options. An option that the arrow keys have only highlighted must not cause that.
	const TArray<TSharedPtr<FString>> Highlighted = ComboListView->GetSelectedItems();
	// With A committed, C highlighted and the options now A and B, the highlight returns to A as
	// navigation, which commits nothing. If A were gone too, the list's null commit would be let
	// through.
	if( !Highlighted.IsEmpty() && !OptionsSource->Contains( Highlighted[ 0 ] ) && OptionsSource->Contains( SelectedItem ) )
	{
		ComboListView->SetSelection( SelectedItem, ESelectInfo::OnNavigation );
	}
	if( !ComboListView->IsPendingRefresh() )
	{
		ComboListView->RequestListRefresh();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Searching

static EVisibility GetVisibilityOfOption( const FString& option, const FString& searchText )
{
	// The search text must already be in lower case. "plat" keeps "Iron Plate" visible; "rod"
	// collapses it, so that it takes up no space.
	return searchText.IsEmpty() || option.ToLower().Contains( searchText ) ? EVisibility::Visible : EVisibility::Collapsed;
}

void KRSSearchableComboBox::OnSearchTextChanged( const FText& newText )
{
	const FString SearchText = newText.ToString().ToLower();
	for( const TSharedPtr<FString>& Option : *OptionsSource )
	{
		// Options out of view have no row. GenerateMenuItemRow asks the same of a new one.
		if( const TSharedPtr<ITableRow> Row = ComboListView->WidgetFromItem( Option ) )
		{
			Row->AsWidget()->SetVisibility( GetVisibilityOfOption( *Option, SearchText ) );
		}
	}
	ComboListView->RequestListRefresh();
	// No option counts as committed from here on, so choosing the former one again is reported,
	// and closing the menu has no row to return to.
	SelectedItem.Reset();
}

TSharedRef<ITableRow> KRSSearchableComboBox::GenerateMenuItemRow( TSharedPtr<FString> item, const TSharedRef<STableViewBase>& ownerTable )
{
	check( item );
	if( !OnGenerateWidget.IsBound() )
	{
		return SNew( SComboRow<TSharedPtr<FString>>, ownerTable )
			.Style( &FAppStyle::Get().GetWidgetStyle<FTableRowStyle>( "ComboBox.Row" ) )[ SNew( STextBlock )
					.Text( NSLOCTEXT( "SlateCore", "ComboBoxMissingOnGenerateWidgetMethod", "Please provide a .OnGenerateWidget() handler." ) ) ];
	}
	return SNew( SComboRow<TSharedPtr<FString>>, ownerTable )
		.Style( ItemStyle )
		.Visibility( GetVisibilityOfOption( *item, SearchField->GetText().ToString().ToLower() ) )[ OnGenerateWidget.Execute( item ) ];
}

// ---------------------------------------------------------------------------------------------------------------------
// Selecting

void KRSSearchableComboBox::OnSelectionChanged_Internal( TSharedPtr<FString> item, ESelectInfo::Type selectInfo )
{
	if( selectInfo == ESelectInfo::OnNavigation )
	{
		return; // Arrow keys only move the highlight.
	}
	// Choosing the committed option again reports nothing but still closes the menu.
	if( item != SelectedItem )
	{
		// Stored before the call, so that a handler which selects the same item again finds no
		// change and does not recurse.
		SelectedItem = item;
		OnSelectionChanged.ExecuteIfBound( item, selectInfo );
	}
	SetIsOpen( false, true, 0 );
}

static void RestoreFocusToComboBox( FSlateUser& user, const TSharedRef<SWidget>& comboBox )
{
	// A user whose focus is elsewhere keeps it.
	if( user.HasFocusedDescendants( comboBox ) )
	{
		user.SetFocus( comboBox, EFocusCause::SetDirectly );
	}
}

void KRSSearchableComboBox::OnMenuOpenChanged( bool isOpen )
{
	if( isOpen )
	{
		return;
	}
	if( SelectedItem )
	{
		// Sent as navigation, so that restoring the highlight is not taken for a new choice.
		ComboListView->SetSelection( SelectedItem, ESelectInfo::OnNavigation );
		ComboListView->RequestScrollIntoView( SelectedItem, 0 );
	}
	if( FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().ForEachUser( [ Self = AsShared() ]( FSlateUser& user ) { RestoreFocusToComboBox( user, Self ); } );
	}
}

FReply KRSSearchableComboBox::OnButtonClicked()
{
	if( IsOpen() )
	{
		const TArray<TSharedPtr<FString>> Highlighted = ComboListView->GetSelectedItems();
		if( !Highlighted.IsEmpty() )
		{
			// A click while the menu is open accepts the highlight. Direct gets it past the
			// navigation test.
			OnSelectionChanged_Internal( Highlighted[ 0 ], ESelectInfo::Direct );
		}
	}
	else
	{
		// A menu opened by a click starts unfiltered. The handler runs before the base class opens
		// it, in time to change the options.
		SearchField->SetText( FText::GetEmpty() );
		OnComboBoxOpening.ExecuteIfBound();
	}
	return SComboButton::OnButtonClicked();
}

#undef LOCTEXT_NAMESPACE
