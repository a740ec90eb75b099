/*
 * Asks for the parameters of the current cheat one after another and runs the cheat when none is
 * left. A cursor walks the properties of the cheat's function, and the type of each parameter
 * picks a list of options or a text box. The answer handlers write the value into the cheat's
 * Params memory and then ask for the next parameter, so the chain runs from answer to answer and
 * not in a loop. mCurrentCheat, mParameterCursor and mAskedParameter carry the state between these
 * calls.
 */
#include "AssetRegistry/IAssetRegistry.h"
#include "Debug/KRCheatBoardParameterFilter.h"
#include "Debug/KRCheatBoardWidget.h"
#include "Engine/DataAsset.h"
#include "Framework/Application/SlateApplication.h"
#include "KRLogCategories.h"
#include "LoadContentClasses.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"
#include "Widgets/Input/SEditableTextBox.h"
#include "Widgets/Text/STextBlock.h"

namespace
{
	TSharedRef<FCheatMenuCategory> MakeOptionList() { return MakeShared<FCheatMenuCategory>( nullptr, TEXT( "Select Obj" ) ); }

	/** Returns the enumeration whose values the property holds, or null. */
	const UEnum* GetEnumOfProperty( const FProperty* property )
	{
		// A property of an enum class is an FEnumProperty, which is not numeric. An enumeration
		// held in a plain byte is a numeric property and is found through GetIntPropertyEnum,
		// which gives null for ordinary numbers.
		if( const FEnumProperty* const EnumProperty = CastField<FEnumProperty>( property ) )
		{
			return EnumProperty->GetEnum();
		}
		const FNumericProperty* const Number = CastField<FNumericProperty>( property );
		return Number ? Number->GetIntPropertyEnum() : nullptr;
	}

	/** Reads the number at the start of the text. Text that is no number counts as 0. */
	void SetNumberFromText( const FNumericProperty& property, void* value, const TCHAR* text )
	{
		if( property.IsFloatingPoint() )
		{
			property.SetFloatingPointPropertyValue( value, FCString::Atod( text ) );
		}
		else if( property.IsA<FUInt64Property>() )
		{
			// Unsigned 64-bit values need their own parser: 18446744073709551615 fits here, but
			// not into the int64 that the last branch reads.
			property.SetIntPropertyValue( value, FCString::Strtoui64( text, nullptr, 10 ) );
		}
		else
		{
			property.SetIntPropertyValue( value, FCString::Atoi64( text ) );
		}
	}

	/** Returns a text as a name, without the characters that names of objects must not have. */
	FName MakeValidName( const FString& text )
	{
		const FStringView InvalidCharacters = INVALID_OBJECTNAME_CHARACTERS;
		// The space and the full stop are among the invalid characters, so "My Item.1" becomes
		// "MyItem1". If no character is left, the result is the name None.
		FString Name;
		for( const TCHAR Char : FStringView( text ) )
		{
			int32 Index;
			if( !InvalidCharacters.FindChar( Char, Index ) )
			{
				Name.AppendChar( Char );
			}
		}
		return FName( *Name );
	}

	// Compares the names as text, since the fast order of FName is not alphabetical. The
	// comparison gets references, so the array must not hold null.
	template<class T> void SortByObjectName( TArray<T*>& objects )
	{
		objects.Sort( []( const T& a, const T& b ) { return a.GetFName().LexicalLess( b.GetFName() ); } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// From one parameter to the next

FProperty* SKRCheatBoardWidget::GotoNextParameterProperty( FCheatBoardParamSelectionData& out_selection )
{
	// The cursor is null before the first parameter and again after the last one, so one more call
	// after the end would start over. When null is returned, out_selection stays as the caller
	// left it.
	if( !mCurrentCheat )
	{
		return nullptr;
	}
	FProperty* Property = mParameterCursor ? mParameterCursor->PropertyLinkNext : mCurrentCheat->Function->PropertyLink;
	// The list also holds the return value and, for Blueprint functions, local variables, and
	// neither can be asked for. A function with the parameters A and B that returns a bool yields
	// A, B and then null.
	while( Property && ( !Property->HasAnyPropertyFlags( CPF_Parm ) || Property->HasAnyPropertyFlags( CPF_ReturnParm ) ) )
	{
		Property = Property->PropertyLinkNext;
	}
	mParameterCursor = Property;
	if( Property )
	{
		out_selection = mCurrentCheat->GetParamSelectionData( Property->GetFName() );
	}
	return Property;
}

void SKRCheatBoardWidget::ShowInputWindowForNextCheatParameter()
{
	FCheatBoardParamSelectionData Selection;
	FProperty* const Property = GotoNextParameterProperty( Selection );
	ShowInputWindowForProperty( Property, Selection );
}

void SKRCheatBoardWidget::ShowInputWindowForProperty( FProperty* property, const FCheatBoardParamSelectionData& selection )
{
	// Null means that no parameter is left to ask for. A cheat without parameters gets here on the
	// first step.
	if( !property )
	{
		CallCurrentCheat();
		return;
	}
	SetFilterRowVisible( true );
	mTitleText->SetText( FText::FromString( FString::Printf( TEXT( "%s: %s" ), *mCurrentCheat->Function->GetName(), *property->GetName() ) ) );
	// Set before a window opens, because the choice of a filter below and the answer handlers work
	// on this parameter.
	mAskedParameter = property;

	const FObjectPropertyBase* const ObjectProperty = CastField<FObjectPropertyBase>( property );
	// The order of the checks matters. A byte with an enumeration is also a numeric property, so
	// enumerations come before numbers. A class property is also an object property, so its own
	// branch comes before the one for assets.
	if( property->IsA<FBoolProperty>() )
	{
		ShowInputWindowForBoolProperty( selection );
		SetFocusOnButtonSlot();
	}
	else if( const UEnum* const Enum = GetEnumOfProperty( property ) )
	{
		ShowInputWindowForEnum( Enum, selection );
	}
	else if( property->IsA<FNumericProperty>() )
	{
		ShowInputWindowForNumber( selection );
		SetFocusOnButtonSlot();
	}
	else if( const FClassProperty* const ClassProperty = CastField<FClassProperty>( property ) )
	{
		const UClass* const MetaClass = ClassProperty->MetaClass;
		ShowInputForClass( MetaClass, GetFilterOfAskedParameter( ResolveGlobalParameterFilterForClass( MetaClass ) ), selection );
	}
	else if( property->IsA<FTextProperty>() || property->IsA<FStrProperty>() || property->IsA<FNameProperty>() )
	{
		ShowInputWindowForText( property, selection );
		SetFocusOnButtonSlot();
	}
	else if( ObjectProperty && ObjectProperty->PropertyClass && ObjectProperty->PropertyClass->IsChildOf<UDataAsset>() )
	{
		const UClass* const AssetClass = ObjectProperty->PropertyClass;
		ShowInputForAsset( AssetClass, GetFilterOfAskedParameter( ResolveGlobalParameterFilterForAsset( AssetClass ) ), selection );
	}
	else
	{
		// UE_CLOG evaluates its arguments only if the condition holds, so a null ObjectProperty is
		// not dereferenced here.
		UE_CLOG( ObjectProperty, LogGame, Warning, TEXT( "Object Property %s Class '%s' is not supported as a parameter in the cheat board." ),
			*property->GetPathName(), *GetPathNameSafe( ObjectProperty->PropertyClass ) );
		UE_CLOG( !ObjectProperty, LogGame, Warning, TEXT( "%s is not supported as a parameter in the cheat board." ), *property->GetFullName() );
		ResetMenu();
	}
}

void SKRCheatBoardWidget::CallCurrentCheat()
{
	// The cheat may close the board.
	if( const TSharedPtr<FCheatMenuObject> Cheat = mCurrentCheat )
	{
		// The local pointer keeps the cheat alive until the call returns, even if mCurrentCheat is
		// cleared meanwhile.
		Cheat->ExecuteCheat();
	}
	ResetMenu();
}

// ---------------------------------------------------------------------------------------------------------------------
// The input windows

void SKRCheatBoardWidget::ShowInputWindowForBoolProperty( const FCheatBoardParamSelectionData& selection )
{
	const TSharedRef<FCheatMenuCategory> Options = MakeOptionList();
	Options->Children.Add( MakeShared<FCheatMenuParam>( Options, TEXT( "True" ), true ) );
	Options->Children.Add( MakeShared<FCheatMenuParam>( Options, TEXT( "False" ), false ) );
	ShowMenu( Options, FString(), selection );
	SetFilterRowVisible( false );
}

void SKRCheatBoardWidget::ShowInputWindowForEnum( const UEnum* enumType, const FCheatBoardParamSelectionData& selection )
{
	const TSharedRef<FCheatMenuCategory> Options = MakeOptionList();
	// Each option carries the value of its entry, not the index, so gaps do no harm: entries with
	// the values 0 and 5 write 0 and 5.
	for( int32 Index = 0; Index < enumType->NumEnums(); ++Index )
	{
		const FString Name = FName::NameToDisplayString( enumType->GetNameByIndex( Index ).ToString(), false );
		Options->Children.Add( MakeShared<FCheatMenuParam>( Options, Name, enumType->GetValueByIndex( Index ) ) );
	}
	ShowMenu( Options, FString(), selection );
}

void SKRCheatBoardWidget::ShowInputWindowForNumber( const FCheatBoardParamSelectionData& selection )
{
	ShowInputBox( selection.LastInputValue.IsEmpty() ? FString( TEXT( "1" ) ) : selection.LastInputValue, FText::GetEmpty() );
}

void SKRCheatBoardWidget::ShowInputWindowForText( const FProperty* property, const FCheatBoardParamSelectionData& selection )
{
	ShowInputBox( selection.LastInputValue, FText::FromString( property->GetName() ) );
}

void SKRCheatBoardWidget::ShowInputBox( const FString& text, const FText& hint )
{
	SetFilterRowVisible( false );
	// Replaces what the slot showed before. The old text is selected on focus, so typing
	// overwrites it. The focus stays in the box on commit, because OnInputTextCommitted decides
	// where it goes next.
	mContentSlot->AttachWidget( SNew( SEditableTextBox )
			.Style( &mEditableTextBoxStyle )
			.Text( FText::FromString( text ) )
			.HintText( hint )
			.SelectAllTextWhenFocused( true )
			.ClearKeyboardFocusOnCommit( false )
			.OnTextCommitted( this, &SKRCheatBoardWidget::OnInputTextCommitted ) );
}

void SKRCheatBoardWidget::SetFocusOnButtonSlot() const
{
	const TSharedRef<SWidget> Content = mContentSlot->GetWidget();
	if( Content != SNullWidget::NullWidget )
	{
		FSlateApplication::Get().SetKeyboardFocus( Content );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The answers

FReply SKRCheatBoardWidget::OnBoolParamPicked( bool value )
{
	// A click that comes when no parameter is asked for is reported as handled, but writes
	// nothing.
	if( IsAsking() )
	{
		if( const FBoolProperty* const Property = CastField<FBoolProperty>( mAskedParameter ) )
		{
			Property->SetPropertyValue_InContainer( mCurrentCheat->Params.GetStructMemory(), value );
		}
		ShowInputWindowForNextCheatParameter();
	}
	return FReply::Handled();
}

FReply SKRCheatBoardWidget::OnNumberParamPicked( int64 value )
{
	if( IsAsking() )
	{
		// An FEnumProperty stores its number through an underlying property. That one has no place
		// of its own in the Params memory, so the address below is taken from the asked parameter.
		const FEnumProperty* const EnumProperty = CastField<FEnumProperty>( mAskedParameter );
		const FNumericProperty* const Property = EnumProperty ? EnumProperty->GetUnderlyingProperty() : CastField<FNumericProperty>( mAskedParameter );
		if( Property )
		{
			Property->SetIntPropertyValue( mAskedParameter->ContainerPtrToValuePtr<void>( mCurrentCheat->Params.GetStructMemory() ), value );
		}
		ShowInputWindowForNextCheatParameter();
	}
	return FReply::Handled();
}

FReply SKRCheatBoardWidget::OnObjectParamPicked( TObjectPtr<UObject> value )
{
	if( IsAsking() )
	{
		if( const FObjectPropertyBase* const Property = CastField<FObjectPropertyBase>( mAskedParameter ) )
		{
			Property->SetObjectPropertyValue_InContainer( mCurrentCheat->Params.GetStructMemory(), value );
		}
		ShowInputWindowForNextCheatParameter();
	}
	return FReply::Handled();
}

void SKRCheatBoardWidget::OnInputTextCommitted( const FText& text, ETextCommit::Type commitType )
{
	// A text box also commits when it loses the focus. Only Enter counts as an answer, otherwise a
	// click elsewhere would answer the parameter.
	if( !IsAsking() || commitType != ETextCommit::OnEnter )
	{
		return;
	}
	const FString Text = text.ToString();
	// Reads the stored data first and changes one field, so that the others survive. The text is
	// kept as typed: "12abc" for an integer writes 12, but the box offers "12abc" the next time.
	FCheatBoardParamSelectionData Selection = mCurrentCheat->GetParamSelectionData( mAskedParameter->GetFName() );
	Selection.LastInputValue = Text;
	mCurrentCheat->SetParamSelectionData( mAskedParameter->GetFName(), Selection );

	void* const Value = mAskedParameter->ContainerPtrToValuePtr<void>( mCurrentCheat->Params.GetStructMemory() );
	if( const FNumericProperty* const Number = CastField<FNumericProperty>( mAskedParameter ) )
	{
		SetNumberFromText( *Number, Value, *Text );
	}
	else if( const FStrProperty* const StringProperty = CastField<FStrProperty>( mAskedParameter ) )
	{
		StringProperty->SetPropertyValue( Value, Text );
	}
	else if( const FTextProperty* const TextProperty = CastField<FTextProperty>( mAskedParameter ) )
	{
		TextProperty->SetPropertyValue( Value, text );
	}
	else if( const FNameProperty* const NameProperty = CastField<FNameProperty>( mAskedParameter ) )
	{
		NameProperty->SetPropertyValue( Value, MakeValidName( Text ) );
	}
	// The focus moves to the filter before the next parameter is asked for. That step may put the
	// focus into a box of its own, and moving it to the filter afterwards would take it away
	// again.
	mContentSlot->DetachWidget();
	SetFocusOnFilterTextBox();
	ShowInputWindowForNextCheatParameter();
}

// ---------------------------------------------------------------------------------------------------------------------
// Classes and assets

SKRCheatBoardWidget::FFilter SKRCheatBoardWidget::ResolveFilter( const TMap<UClass*, FFilter>& filters, const UClass* inClass )
{
	// The nearest class wins: with filters for UDataAsset and UPrimaryDataAsset, a class derived
	// from UPrimaryDataAsset gets the filter of UPrimaryDataAsset.
	for( const UClass* Class = inClass; Class; Class = Class->GetSuperClass() )
	{
		if( const FFilter* const Filter = filters.Find( const_cast<UClass*>( Class ) ) )
		{
			return *Filter;
		}
	}
	// A default filter instead of null lets the callers use the result without a check.
	return MakeShared<IKRCheatBoardParameterFilter>();
}

SKRCheatBoardWidget::FFilter SKRCheatBoardWidget::GetFilterOfAskedParameter( const FFilter& globalFilter ) const
{
	return IsAsking() ? mCurrentCheat->GetParameterFilter( mAskedParameter->GetFName(), globalFilter ) : globalFilter;
}

void SKRCheatBoardWidget::ShowInputForClass( const UClass* baseClass, const FFilter& filter, const FCheatBoardParamSelectionData& selection )
{
	TArray<UClass*> Classes;
	GetDerivedClasses( baseClass, Classes );
	// GetDerivedClasses finds only loaded classes and leaves out the base class itself. Just the
	// concrete native ones stay, since LoadContentClasses supplies those from content and a loaded
	// one could otherwise be listed twice.
	Classes.RemoveAll( []( const UClass* each ) { return !each->IsNative() || each->HasAnyClassFlags( EClassFlags( CLASS_Abstract | CLASS_Deprecated ) ); } );
	Classes.Append( LoadContentClasses( baseClass ) );
	Classes.RemoveAll( [ &filter ]( UClass* each ) { return filter->IsClassFilteredOut( each ); } );
	SortByObjectName( Classes );

	const TSharedRef<FCheatMenuCategory> Options = MakeOptionList();
	for( UClass* const Class : Classes )
	{
		Options->Children.Add( MakeShared<FCheatMenuParam>( Options, filter->GetPrettifiedClassName( Class ), Class ) );
	}
	ShowMenu( Options, FString(), selection );
}

void SKRCheatBoardWidget::ShowInputForAsset( const UClass* assetClass, const FFilter& filter, const FCheatBoardParamSelectionData& selection )
{
	TArray<FAssetData> Entries;
	IAssetRegistry::GetChecked().GetAssetsByClass( assetClass->GetClassPathName(), Entries );
	TArray<UObject*> Assets;
	for( const FAssetData& Entry : Entries )
	{
		// GetAsset loads an asset that is not in memory yet, so opening this list loads all the
		// entries found. Entries that fail to load give null and are left out.
		UObject* const Asset = Entry.GetAsset();
		if( Asset && !filter->IsAssetFilteredOut( Asset ) )
		{
			Assets.Add( Asset );
		}
	}
	SortByObjectName( Assets );

	const TSharedRef<FCheatMenuCategory> Options = MakeOptionList();
	for( UObject* const Asset : Assets )
	{
		Options->Children.Add( MakeShared<FCheatMenuParam>( Options, filter->GetPrettifiedAssetName( Asset ), Asset ) );
	}
	ShowMenu( Options, FString(), selection );
}
