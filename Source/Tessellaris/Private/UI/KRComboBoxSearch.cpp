/*
 * Keeps a list of text options with one selection and shows them through a searchable Slate combo
 * box. The selection is held twice: CurrentOptionPtr identifies the entry in Options, while
 * SelectedOption keeps its text, from which RebuildWidget finds the entry again. Choices from the
 * Slate widget arrive in HandleSelectionChanged, which updates both, redraws the content and tells
 * the listeners. MyComboBox and ComboBoxContent exist only between RebuildWidget and
 * ReleaseSlateResources, so the other methods test them and also work without a Slate widget.
 */
#include "UI/KRComboBoxSearch.h"

#include "Serialization/Archive.h"
#include "Styling/AppStyle.h"
#include "UI/KRSSearchableComboBox.h"
#include "UObject/EditorObjectVersion.h"
#include "Widgets/Layout/SBox.h"
#include "Widgets/Text/STextBlock.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRComboBoxSearch )

/** Copies a style of the application whose colours no longer follow its colour table. */
template<typename StyleType> static StyleType CopyUnlinkedStyle( FName name )
{
	StyleType Style = FAppStyle::Get().GetWidgetStyle<StyleType>( name );
	Style.UnlinkColors();
	return Style;
}

UKRComboBoxSearch::UKRComboBoxSearch()
{
	// The statics are filled when the first instance is constructed; later instances copy them
	// without looking the styles up again.
	static const FComboBoxStyle DefaultComboBoxStyle = CopyUnlinkedStyle<FComboBoxStyle>( "ComboBox" );
	static const FTableRowStyle DefaultRowStyle = CopyUnlinkedStyle<FTableRowStyle>( "TableView.Row" );
	WidgetStyle = DefaultComboBoxStyle;
	ItemStyle = DefaultRowStyle;
}

void UKRComboBoxSearch::PostInitProperties()
{
	Super::PostInitProperties();
	for( const FString& Option : DefaultOptions )
	{
		AddOption( Option );
	}
}

void UKRComboBoxSearch::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	ar.UsingCustomVersion( FEditorObjectVersion::GUID );
	if( ar.IsLoading() )
	{
		// The archive is out of reach in PostLoad, so the version is kept in a member until then.
		mLoadedEditorObjectVersion = ar.CustomVer( FEditorObjectVersion::GUID );
	}
}

void UKRComboBoxSearch::PostLoad()
{
	Super::PostLoad();

	// PostInitProperties has added the options of the archetype.
	ClearSelection();
	// Without the reset, the entries already added would stand in the list beside those of the
	// loaded DefaultOptions.
	Options.Reset();
	for( const FString& Option : DefaultOptions )
	{
		AddOption( Option );
	}
	// Content saved before this version keeps gamepad navigation off, whatever the default of the
	// property is.
	if( mLoadedEditorObjectVersion < FEditorObjectVersion::ComboBoxControllerSupportUpdate )
	{
		EnableGamepadNavigationMode = false;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Options

void UKRComboBoxSearch::AddOption( const FString& Option )
{
	Options.Add( MakeShared<FString>( Option ) );
	RefreshOptions();
}

bool UKRComboBoxSearch::RemoveOption( const FString& Option )
{
	const int32 Index = FindOptionIndex( Option );
	if( Index == INDEX_NONE )
	{
		return false;
	}
	// This copy keeps the entry alive and recognisable while listeners run; the index could point
	// to another entry by the time of the removal.
	const TSharedPtr<FString> Removed = Options[ Index ];
	if( Removed == CurrentOptionPtr )
	{
		ClearSelection();
	}
	else if( MyComboBox && MyComboBox->GetSelectedItem() == Removed )
	{
		// SetSelectedIndex does not tell the Slate widget of an option with an equal text.
		MyComboBox->SetSelectedItem( CurrentOptionPtr );
	}
	// Whoever heard of the selection may have changed the options.
	Options.Remove( Removed );
	RefreshOptions();
	return true;
}

int32 UKRComboBoxSearch::FindOptionIndex( const FString& Option ) const
{
	// Case is ignored and the first match wins: with "Iron" at 0 and "iron" at 1, both texts give
	// 0.
	return Options.IndexOfByPredicate( [ &Option ]( const TSharedPtr<FString>& each ) { return each->Equals( Option, ESearchCase::IgnoreCase ); } );
}

FString UKRComboBoxSearch::GetOptionAtIndex( int32 Index ) const { return Options.IsValidIndex( Index ) ? *Options[ Index ] : FString(); }

void UKRComboBoxSearch::ClearOptions()
{
	ClearSelection();
	Options.Empty();
	RefreshOptions();
}

void UKRComboBoxSearch::RefreshOptions()
{
	if( MyComboBox )
	{
		MyComboBox->RefreshOptions();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Selection

void UKRComboBoxSearch::SetSelectedIndex( int32 Index )
{
	if( !Options.IsValidIndex( Index ) )
	{
		return;
	}
	CurrentOptionPtr = Options[ Index ];
	// An equal text counts as no change, so nobody is told. With "Iron" selected, choosing "iron"
	// at index 1 moves CurrentOptionPtr to that entry but leaves SelectedOption as "Iron".
	if( SelectedOption.Equals( *CurrentOptionPtr, ESearchCase::IgnoreCase ) )
	{
		return;
	}
	SelectedOption = *CurrentOptionPtr;
	if( !ComboBoxContent )
	{
		// No Slate widget can report the change here, so the handler is called directly and
		// listeners still hear of it.
		HandleSelectionChanged( CurrentOptionPtr, ESelectInfo::Direct );
		return;
	}
	MyComboBox->SetSelectedItem( CurrentOptionPtr );
	// Tested again because a listener to the selection may have released the Slate widget during
	// the call above.
	if( ComboBoxContent )
	{
		UpdateOrGenerateWidget( CurrentOptionPtr );
	}
}

// The search compares pointers, not texts, so of two entries with equal text it finds the one that
// was really selected.
int32 UKRComboBoxSearch::GetSelectedIndex() const { return CurrentOptionPtr ? Options.Find( CurrentOptionPtr ) : INDEX_NONE; }

// Does not write SelectedOption itself. Before a Slate widget exists the text therefore survives,
// as in PostLoad, and RebuildWidget can still select by it.
void UKRComboBoxSearch::ClearSelection()
{
	CurrentOptionPtr.Reset();
	if( MyComboBox )
	{
		MyComboBox->ClearSelection();
	}
	if( ComboBoxContent )
	{
		ComboBoxContent->SetContent( SNullWidget::NullWidget );
	}
}

bool UKRComboBoxSearch::IsOpen() const { return MyComboBox && MyComboBox->IsOpen(); }

void UKRComboBoxSearch::HandleSelectionChanged( TSharedPtr<FString> Item, ESelectInfo::Type SelectionType )
{
	// Both members are set before the broadcast, so a listener that asks for the selection gets
	// the new one. A null item means no selection and is reported as an empty text.
	CurrentOptionPtr = Item;
	SelectedOption = Item ? *Item : FString();
	if( ComboBoxContent )
	{
		UpdateOrGenerateWidget( CurrentOptionPtr );
	}
	OnSelectionChanged.Broadcast( Item ? *Item : FString(), SelectionType );
}

// ---------------------------------------------------------------------------------------------------------------------
// The Slate widget

TSharedRef<SWidget> UKRComboBoxSearch::RebuildWidget()
{
	const int32 SelectedIndex = FindOptionIndex( SelectedOption );
	if( SelectedIndex != INDEX_NONE )
	{
		CurrentOptionPtr = Options[ SelectedIndex ];
	}
	SAssignNew( ComboBoxContent, SBox );
	// The Slate widget receives pointers to the styles and to Options, not copies. These members
	// must outlive it, and a change to Options has to be followed by RefreshOptions.
	SAssignNew( MyComboBox, KRSSearchableComboBox )
		.ComboBoxStyle( &WidgetStyle )
		.ItemStyle( &ItemStyle )
		.ForegroundColor( ForegroundColor )
		.OptionsSource( &Options )
		.InitiallySelectedItem( CurrentOptionPtr )
		.ContentPadding( ContentPadding )
		.MaxListHeight( MaxListHeight )
		.HasDownArrow( HasDownArrow )
		.OnGenerateWidget_UObject( this, &UKRComboBoxSearch::HandleGenerateWidget )
		.OnSelectionChanged_UObject( this, &UKRComboBoxSearch::HandleSelectionChanged )
		.OnComboBoxOpening_UObject( this, &UKRComboBoxSearch::HandleOpening )[ ComboBoxContent.ToSharedRef() ];
	if( SelectedIndex != INDEX_NONE )
	{
		UpdateOrGenerateWidget( CurrentOptionPtr );
	}
	return MyComboBox.ToSharedRef();
}

void UKRComboBoxSearch::ReleaseSlateResources( bool releaseChildren )
{
	Super::ReleaseSlateResources( releaseChildren );
	MyComboBox.Reset();
	ComboBoxContent.Reset();
}

void UKRComboBoxSearch::UpdateOrGenerateWidget( TSharedPtr<FString> Item )
{
	check( ComboBoxContent );
	ComboBoxContent->SetContent( HandleGenerateWidget( Item ) );
}

TSharedRef<SWidget> UKRComboBoxSearch::HandleGenerateWidget( TSharedPtr<FString> Item ) const
{
	const FString Text = Item ? *Item : FString();
	// An unbound event and an event that returns null both end in the plain text block below.
	if( UWidget* const Widget = OnGenerateWidgetEvent.IsBound() ? OnGenerateWidgetEvent.Execute( Text ) : nullptr )
	{
		return Widget->TakeWidget();
	}
	return SNew( STextBlock ).Text( FText::FromString( Text ) ).Font( Font );
}
