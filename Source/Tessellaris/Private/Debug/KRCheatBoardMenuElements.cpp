/*
 * Forms the tree behind the cheat board: categories hold children, and the leaves are cheats,
 * toggles and options for a parameter. A filter pass marks each element as filtered or not, from
 * the leaves up, and expansion and the search for the first visible item rely on those marks, so
 * they have to come after it. Cheats and toggles call their functions by reflection, with the
 * arguments in a block of memory laid out like the function's parameters. What was chosen for a
 * parameter is remembered in the cheat manager's default object and saved to its config.
 */
#include "Debug/KRCheatBoardMenuElements.h"

#include "Debug/KRCheatBoardWidget.h"
#include "Debug/KRCheatManager.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Compares the rest of the text, from strIndex on, with the rest of the search string behind its first two characters. */
	bool MatchRestLeniently( const FString& str, int32 strIndex, const FString& search )
	{
		// A search of eight or more characters may contain two slips, a shorter one only one.
		const int32 MaxSlips = search.Len() >= 8 ? 2 : 1;
		int32 NumSlips = 0;
		bool WasSlip = false;
		int32 SearchIndex = 2;
		while( SearchIndex < search.Len() && strIndex < str.Len() )
		{
			const TCHAR Char = str[ strIndex ];
			const TCHAR Wanted = search[ SearchIndex ];
			if( Char == Wanted )
			{
				WasSlip = false;
				++strIndex;
				++SearchIndex;
				continue;
			}
			// Two differences in a row, with no equal letter between them, end the match even if a
			// slip is left.
			if( WasSlip )
			{
				return false;
			}
			WasSlip = true;

			// The order of these decides what a difference is taken for.
			const bool IsWantedNext = strIndex + 1 < str.Len() && str[ strIndex + 1 ] == Wanted;
			const bool IsCharWantedNext = SearchIndex + 1 < search.Len() && Char == search[ SearchIndex + 1 ];
			int32 Cost = 1;
			if( Char == TEXT( ' ' ) )
			{
				// A space missing from the search costs one slip, so "godmode" finds "god mode".
				++strIndex;
			}
			else if( Wanted == TEXT( ' ' ) )
			{
				++SearchIndex;
			}
			else if( IsWantedNext && IsCharWantedNext ) // two letters are swapped
			{
				// With "telpeort" for "teleport", 'e' meets 'p' and each is the other side's next
				// letter. Stepping over both leaves "ort" on either side.
				strIndex += 2;
				SearchIndex += 2;
			}
			else if( IsWantedNext )
			{
				// The search lacks a letter: in "telport" for "teleport", 'p' is wanted where the
				// text has 'e', and the text's next letter is that 'p'.
				++strIndex;
			}
			else if( IsCharWantedNext )
			{
				// The search has a letter too many, as in "gravvity" for "gravity": the second 'v'
				// is skipped and 'i' meets 'i'.
				++SearchIndex;
			}
			else
			{
				// A wrong letter passes only where the letter before it was doubled on one side.
				const bool IsDoubled = str[ strIndex - 1 ] == Wanted || Char == search[ SearchIndex - 1 ];
				// "amno" finds "ammo", because the text's second 'm' repeats the letter just
				// matched in the search. Any other wrong letter costs more than the whole
				// allowance and so ends the match below. Both indices are at least 2 here, so
				// looking one back is within bounds.
				Cost = IsDoubled ? 1 : MaxSlips + 1;
				++strIndex;
				++SearchIndex;
			}
			NumSlips += Cost;
			if( NumSlips > MaxSlips )
			{
				return false;
			}
		}
		// The text may go on after the match, but if it ends first, the rest of the search is
		// unmatched and the result is false.
		return SearchIndex == search.Len();
	}

	void SaveCheatBoardMemory() { GetMutableDefault<UKRCheatManager>()->SaveConfig(); }

	/** Checks that the object has the function. */
	void CheckCheatFunction( const UFunction* function, const UObject* object )
	{
		check( function );
		const UClass* const Owner = function->GetOwnerClass();
		// A function declared in an interface has that interface as its owner, which is no parent
		// of the object's class, hence the second test.
		check( object->GetClass()->IsChildOf( Owner ) || object->GetClass()->ImplementsInterface( Owner ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// All elements

FCheatMenuElement::FCheatMenuElement( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name )
	: Name( name )
	, Parent( parent )
{}

// A leaf has nothing below it, so the recursive flag makes no difference here.
void FCheatMenuElement::ForEachElement( TFunctionRef<void( const TSharedPtr<FCheatMenuElement>& )> callback, bool bRecursive ) { callback( AsShared() ); }

bool FCheatMenuElement::LenientStringMatch( const FString& str, const FString& search )
{
	// The first two characters must match exactly, so there have to be two. This also keeps Start
	// + 1 inside the text in the loop below.
	if( search.Len() < 2 )
	{
		return false;
	}
	for( int32 Start = 0; Start <= str.Len() - search.Len(); ++Start )
	{
		if( str[ Start ] == search[ 0 ] && str[ Start + 1 ] == search[ 1 ] && MatchRestLeniently( str, Start + 2, search ) )
		{
			return true;
		}
	}
	return false;
}

bool FCheatMenuElement::IsMatchingSearchString( const FString& InSearchString ) const
{
	// One or two characters are looked up as a plain part of the name, ignoring case. Longer
	// searches are compared with the lowered name, so the caller has to pass them in lower case.
	return InSearchString.Len() > 2 ? LenientStringMatch( Name.ToLower(), InSearchString ) : Name.Contains( InSearchString );
}

bool FCheatMenuElement::FilterElementRecursive( const FString& InSearchString )
{
	// An empty search filters nothing out.
	bIsFiltered = !InSearchString.IsEmpty() && !IsMatchingSearchString( InSearchString );
	return bIsFiltered;
}

TSharedPtr<FCheatMenuElement> FCheatMenuElement::GetFirstNonFilteredSubItem() { return bIsFiltered ? nullptr : AsShared().ToSharedPtr(); }

void FCheatMenuElement::RequestItemExpansion( const TSharedPtr<SCheatTreeView>& treeView ) const
{
	TArray<TSharedPtr<FCheatMenuCategory>> Ancestors;
	for( TSharedPtr<FCheatMenuCategory> Ancestor = Parent.Pin(); Ancestor; Ancestor = Ancestor->Parent.Pin() )
	{
		Ancestors.Add( Ancestor );
	}
	// Ancestors run from the nearest to the root, so for Debug, Player, Root the loop starts at
	// index 1 and expands Player, then Debug. An element directly under the root has one ancestor
	// and expands nothing.
	for( int32 Index = Ancestors.Num() - 2; Index >= 0; --Index ) // the tree does not show the root
	{
		treeView->SetItemExpansion( Ancestors[ Index ], true );
	}
}

TSharedPtr<FCheatMenuElement> FCheatMenuElement::FindElement( const FString& name, bool bRecursive )
{
	TSharedPtr<FCheatMenuElement> Found;
	// The walk cannot be stopped, so the check for an earlier find makes the first match win. The
	// element itself is visited too and may be the result.
	ForEachElement(
		[ & ]( const TSharedPtr<FCheatMenuElement>& element )
		{
			if( !Found && *element == name )
			{
				Found = element;
			}
		},
		bRecursive );
	return Found;
}

bool FCheatMenuElement::operator<( const FCheatMenuElement& other ) const
{
	const int16 Value = GetSortValue();
	const int16 OtherValue = other.GetSortValue();
	// Names decide only between equal sort values, and their case does not count.
	return Value != OtherValue ? Value < OtherValue : Name.Compare( other.Name, ESearchCase::IgnoreCase ) < 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Categories

void FCheatMenuCategory::AddReferencedObjects( FReferenceCollector& collector )
{
	// The garbage collector does not see objects held by these shared elements, so each category
	// passes the call on down the tree.
	for( const TSharedPtr<FCheatMenuElement>& Child : Children )
	{
		Child->AddReferencedObjects( collector );
	}
}

void FCheatMenuCategory::ForEachElement( TFunctionRef<void( const TSharedPtr<FCheatMenuElement>& )> callback, bool bRecursive )
{
	// A category comes before its children. In the recursive case a child reports itself, so it
	// must not be reported here as well.
	callback( AsShared() );
	for( const TSharedPtr<FCheatMenuElement>& Child : Children )
	{
		if( bRecursive )
		{
			Child->ForEachElement( callback, true );
		}
		else
		{
			callback( Child );
		}
	}
}

bool FCheatMenuCategory::FilterElementRecursive( const FString& InSearchString )
{
	// A category's own name is not searched: it stays visible only through a visible child. One
	// without children is filtered out even by an empty search.
	bIsFiltered = true;
	for( const TSharedPtr<FCheatMenuElement>& Child : Children )
	{
		// Each child is visited even after a visible one was found, because its own mark must be
		// brought up to date.
		Child->FilterElementRecursive( InSearchString );
		bIsFiltered &= Child->bIsFiltered;
	}
	return bIsFiltered;
}

void FCheatMenuCategory::SortRecursive()
{
	for( const TSharedPtr<FCheatMenuElement>& Child : Children )
	{
		Child->SortRecursive();
	}
	Children.Sort( []( const TSharedPtr<FCheatMenuElement>& a, const TSharedPtr<FCheatMenuElement>& b ) { return *a < *b; } );
}

TSharedPtr<FCheatMenuElement> FCheatMenuCategory::GetFirstNonFilteredSubItem()
{
	// Goes depth first in display order. A category does not return itself, only what a child
	// yields, and gives null if there is nothing visible below it.
	for( const TSharedPtr<FCheatMenuElement>& Child : Children )
	{
		if( const TSharedPtr<FCheatMenuElement> Found = Child->GetFirstNonFilteredSubItem() )
		{
			return Found;
		}
	}
	return nullptr;
}

void FCheatMenuCategory::ExpandElementRecursive( const TSharedPtr<SCheatTreeView>& treeView )
{
	// After a filter pass a filtered category has no visible child, so the whole branch can be
	// left closed.
	if( !bIsFiltered )
	{
		treeView->SetItemExpansion( AsShared(), true );
		for( const TSharedPtr<FCheatMenuElement>& Child : Children )
		{
			Child->ExpandElementRecursive( treeView );
		}
	}
}

TSharedPtr<FCheatMenuCategory> FCheatMenuCategory::FindCategory( const FString& name ) const
{
	// Looks at direct children only. The type is tested before the name, since the result is cast
	// to a category without a further check.
	const TSharedPtr<FCheatMenuElement>* const Found = Children.FindByPredicate(
		[ &name ]( const TSharedPtr<FCheatMenuElement>& child ) { return child->GetType() == ECheatMenuElementType::Category && *child == name; } );
	return Found ? StaticCastSharedPtr<FCheatMenuCategory>( *Found ) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cheats

FCheatMenuObject::FCheatMenuObject( const TSharedPtr<FCheatMenuCategory>& parent, UFunction* function, UObject* object )
	: FCheatMenuElement( parent, FName::NameToDisplayString( function->GetName(), false ) )
	, Function( function )
	, Params( function )
	, CheatManager( object )
{}

void FCheatMenuObject::AddReferencedObjects( FReferenceCollector& collector )
{
	collector.AddReferencedObject( CheatManager );
	collector.AddReferencedObject( Function );
	// Nothing else may hold an asset that was loaded only to be chosen here.
	collector.AddPropertyReferences( Function, Params.GetStructMemory() );
}

void FCheatMenuObject::ExecuteCheat()
{
	if( CheatManager )
	{
		// The same parameter memory is used for each run, so the choices have to be written into
		// it before this call.
		CheatManager->ProcessEvent( Function, Params.GetStructMemory() );
	}
}

FCheatBoardParamSelectionData FCheatMenuObject::GetParamSelectionData( FName paramName ) const
{
	// The key is a soft pointer, which stands for the function's path and so still fits after a
	// restart. Without an entry an empty selection is returned.
	const FCheatBoardFunctionSelectionData* const OfFunction = GetDefault<UKRCheatManager>()->mLastRememberedFunctionSelections.Find(
		TSoftObjectPtr<UFunction>( Function ) );
	return OfFunction ? OfFunction->ParamSelections.FindRef( paramName ) : FCheatBoardParamSelectionData();
}

void FCheatMenuObject::SetParamSelectionData( FName paramName, const FCheatBoardParamSelectionData& selection ) const
{
	TMap<TSoftObjectPtr<UFunction>, FCheatBoardFunctionSelectionData>& Memory = GetMutableDefault<UKRCheatManager>()->mLastRememberedFunctionSelections;
	const TSoftObjectPtr<UFunction> Key( Function );
	TMap<FName, FCheatBoardParamSelectionData>& Selections = Memory.FindOrAdd( Key ).ParamSelections;
	// An empty selection means forgetting: the parameter's entry goes, and further down the
	// function's entry too once it holds no others.
	if( selection.IsEmpty() )
	{
		Selections.Remove( paramName );
	}
	else
	{
		Selections.Add( paramName, selection );
	}
	if( Selections.IsEmpty() )
	{
		// Selections refers into this entry and must not be used after the removal.
		Memory.Remove( Key );
	}
	SaveCheatBoardMemory();
}

TSharedPtr<IKRCheatBoardParameterFilter> FCheatMenuObject::GetParameterFilter( FName paramName, TSharedPtr<IKRCheatBoardParameterFilter> defaultFilter ) const
{
	// Without an object or a filter function the caller's default filter applies, as it does
	// further down when the function returns no usable filter.
	if( !CheatManager || !ParamFilterFunction )
	{
		return defaultFilter;
	}
	FStructOnScope Arguments( ParamFilterFunction );
	for( TFieldIterator<FProperty> Property( ParamFilterFunction ); Property; ++Property )
	{
		// The iterator also visits the return value, which is not an argument to fill in.
		if( Property->HasAnyPropertyFlags( CPF_ReturnParm ) )
		{
			continue;
		}
		if( const FNameProperty* const NameProperty = CastField<FNameProperty>( *Property ) )
		{
			// The function's name and string parameters receive the name of the cheat parameter in
			// question; those of other types keep their initial values.
			NameProperty->SetPropertyValue_InContainer( Arguments.GetStructMemory(), paramName );
		}
		else if( const FStrProperty* const StringProperty = CastField<FStrProperty>( *Property ) )
		{
			StringProperty->SetPropertyValue_InContainer( Arguments.GetStructMemory(), paramName.ToString() );
		}
	}
	CheatManager->ProcessEvent( ParamFilterFunction, Arguments.GetStructMemory() );

	const FStructProperty* const Result = CastField<FStructProperty>( ParamFilterFunction->GetReturnProperty() );
	// The type must be exactly this struct before the raw memory is read as one. The filter is
	// then copied out as a shared pointer, because the argument memory ends with this function.
	if( Result && Result->Struct == FKRCheatBoardParameterFilter::StaticStruct() )
	{
		const auto* const Returned = Result->ContainerPtrToValuePtr<FKRCheatBoardParameterFilter>( Arguments.GetStructMemory() );
		if( Returned->Filter )
		{
			return Returned->Filter;
		}
	}
	return defaultFilter;
}

// ---------------------------------------------------------------------------------------------------------------------
// Toggles

FCheatMenuCheatToggle::FCheatMenuCheatToggle( const TSharedPtr<FCheatMenuCategory>& parent, UFunction* setter, UFunction* getter, UObject* object )
	: FCheatMenuElement( parent, FName::NameToDisplayString( setter->GetName(), false ) )
	, SetterFunction( setter )
	, GetterFunction( getter )
	, CheatManager( object )
{}

void FCheatMenuCheatToggle::AddReferencedObjects( FReferenceCollector& collector )
{
	collector.AddReferencedObject( SetterFunction );
	collector.AddReferencedObject( GetterFunction );
	collector.AddReferencedObject( CheatManager );
}

bool FCheatMenuCheatToggle::GetCheatToggleState() const
{
	if( !CheatManager )
	{
		return false;
	}
	CheckCheatFunction( GetterFunction, CheatManager );
	FStructOnScope Arguments( GetterFunction );
	CheatManager->ProcessEvent( GetterFunction, Arguments.GetStructMemory() );
	// A getter that does not return a bool counts as off.
	const FBoolProperty* const Result = CastField<FBoolProperty>( GetterFunction->GetReturnProperty() );
	return Result && Result->GetPropertyValue_InContainer( Arguments.GetStructMemory() );
}

void FCheatMenuCheatToggle::SetCheatToggleState( bool isOn ) const
{
	if( !CheatManager )
	{
		return;
	}
	CheckCheatFunction( SetterFunction, CheatManager );
	FStructOnScope Arguments( SetterFunction );
	// The new state goes into each bool of the setter, so its parameter may have any name.
	// Parameters of other types keep their initial values.
	for( TFieldIterator<FBoolProperty> Property( SetterFunction ); Property; ++Property )
	{
		Property->SetPropertyValue_InContainer( Arguments.GetStructMemory(), isOn );
	}
	CheatManager->ProcessEvent( SetterFunction, Arguments.GetStructMemory() );
}

// The getter runs on each call, so the text follows the real state even if something else has
// changed it.
FText FCheatMenuCheatToggle::GetStateText() const { return FText::FromString( GetCheatToggleState() ? TEXT( "On" ) : TEXT( "Off" ) ); }

FSlateColor FCheatMenuCheatToggle::GetStateTextColor() const
{
	return GetCheatToggleState() ? FLinearColor( 0.2f, 1.f, 0.4f ) : FLinearColor( 1.f, 0.4f, 0.2f );
}

// ---------------------------------------------------------------------------------------------------------------------
// Options

FCheatMenuParam::FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name )
	: FCheatMenuElement( parent, name )
{}

// The three constructors that take a value set the type along with it, and the type tells the
// board which of the value fields to read.
FCheatMenuParam::FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name, UObject* value )
	: FCheatMenuElement( parent, name )
	, ParamType( ECheatMenuParamType::Object )
	, ObjectValue( value )
{}

FCheatMenuParam::FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name, int64 value )
	: FCheatMenuElement( parent, name )
	, ParamType( ECheatMenuParamType::Number )
	, NumberValue( value )
{}

FCheatMenuParam::FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name, bool value )
	: FCheatMenuElement( parent, name )
	, ParamType( ECheatMenuParamType::Bool )
	, BoolValue( value )
{}

// An object offered as an option has to stay loaded while the list can still be clicked.
void FCheatMenuParam::AddReferencedObjects( FReferenceCollector& collector ) { collector.AddReferencedObject( ObjectValue ); }
