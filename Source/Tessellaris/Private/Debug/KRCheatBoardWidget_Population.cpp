/*
 * Fills the root menu with the cheats that the objects of the running game offer. It first gathers
 * the objects, then turns their functions marked with FUNC_CheatBoard into menu elements, and at
 * last hangs each element into a tree of categories built from its path. A setter and a getter
 * that belong together become one toggle. On the way, functions that return a global parameter
 * filter are called at once, and their results go into mClassFilters and mAssetFilters.
 */
#include "Debug/KRCheatBoardWidget.h"
#include "Debug/KRCheatManager.h"
#include "Debug/KRConsoleCommandManager.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/HUD.h"
#include "GameFramework/Pawn.h"
#include "Player/KRPlayerController.h"
#include "UObject/CheatBoardFlag.h"
#include "UObject/UnrealType.h"

namespace
{
	const TCHAR* const GetterEnding = TEXT( "_Get" );

	/** Returns whether the function takes nothing and returns a bool. */
	bool IsToggleGetter( const UFunction* function )
	{
		// NumParms counts the return value too, so 1 together with a return property means that
		// there is no input.
		return function && function->NumParms == 1 && CastField<FBoolProperty>( function->GetReturnProperty() ) && function->GetName().EndsWith( GetterEnding );
	}

	/** Returns whether the function takes a bool and returns nothing. */
	bool IsToggleSetter( const UFunction* function )
	{
		return function && function->NumParms == 1 && !function->GetReturnProperty() && CastField<FBoolProperty>( function->PropertyLink )
			&& !function->GetName().EndsWith( GetterEnding );
	}

	/** Returns the functions of the class and of its interfaces, then those of its base class, and so on. */
	TArray<UFunction*> GetAllFunctions( const UClass* inClass )
	{
		TArray<UFunction*> Functions;
		const auto Add = [ &Functions ]( const UClass* owner )
		{
			// The iterator is told to stay within the given class, because the loop below climbs
			// to the base classes itself. This puts the functions of a derived class before those
			// of its base.
			for( TFieldIterator<UFunction> Function( owner, EFieldIterationFlags::None ); Function; ++Function )
			{
				Functions.Add( *Function );
			}
		};
		for( const UClass* Class = inClass; Class; Class = Class->GetSuperClass() )
		{
			Add( Class );
			for( const FImplementedInterface& Interface : Class->Interfaces )
			{
				Add( Interface.Class );
			}
		}
		return Functions;
	}
}

void SKRCheatBoardWidget::PopulateCheatMenu()
{
	UCheatManager* const CheatManager = mCheatManager.Get();
	TArray<UObject*> Objects = { CheatManager };
	if( APlayerController* const Controller = CheatManager->GetPlayerController() )
	{
		// Entries may be null, for example without a pawn, or for the game mode on a client. They
		// are skipped when the list is walked.
		Objects.Append( { Controller, Controller->GetPawn(), Controller->GetHUD() } );
		if( const AKRPlayerController* const GameController = Cast<AKRPlayerController>( Controller ) )
		{
			Objects.Add( GameController->GetConsoleCommandManager() );
		}
	}
	if( const UWorld* const World = CheatManager->GetWorld() )
	{
		Objects.Append( { World->GetAuthGameMode(), World->GetGameState() } );
	}
	if( const UKRCheatManager* const GameCheatManager = Cast<UKRCheatManager>( CheatManager ) )
	{
		for( UCheatManagerExtension* const Extension : GameCheatManager->GetExtensions() )
		{
			Objects.Add( Extension );
		}
	}
	// Comes before the list is walked, so that changes the listeners make to it take effect.
	GetCheatObjects.Broadcast( CheatManager, Objects );

	TArray<FElement> Elements;
	TMap<FElement, FString> CategoryPaths;
	for( UObject* const Object : Objects )
	{
		if( Object )
		{
			PopulateCheatMenuFromObject( Object, Elements, CategoryPaths );
		}
	}
	// Each element was entered into the array and the map together, so the lookup by key finds a
	// path. The key is the pointer, which keeps cheats of the same name on different objects
	// apart.
	for( const FElement& Element : Elements )
	{
		AddToCategory( Element, CategoryPaths[ Element ] );
	}
}

void SKRCheatBoardWidget::PopulateCheatMenuFromObject( UObject* object, TArray<FElement>& out_elements, TMap<FElement, FString>& out_categoryPaths )
{
	const IKRCheatBoardFunctionCategoryProvider* const Provider = Cast<IKRCheatBoardFunctionCategoryProvider>( object );
	// Maps the name of a function to its category path. A name without an entry gives an empty
	// path, which AddToCategory files under "Uncategorized".
	const TMap<FString, FString> Categories = Provider ? Provider->GetFunctionCategories() : TMap<FString, FString>();
	const auto AddElement = [ & ]( const FElement& element, const FString& functionName )
	{
		out_elements.Add( element );
		out_categoryPaths.Add( element, Categories.FindRef( functionName ) );
	};

	TSet<FName> ToggleFunctions;
	for( UFunction* const Function : GetAllFunctions( object->GetClass() ) )
	{
		if( !Function->HasAnyFunctionFlags( FUNC_CheatBoard ) || ToggleFunctions.Contains( Function->GetFName() ) )
		{
			continue;
		}
		AddGlobalParameterFilter( object, Function );

		// Either function of a toggle brings in the other one, whether that is marked for the board or not.
		const FString Name = Function->GetName();
		UFunction* Setter = IsToggleSetter( Function ) ? Function : nullptr;
		UFunction* Getter = IsToggleGetter( Function ) ? Function : nullptr;
		if( Getter )
		{
			// Cuts off the four characters of "_Get", so "God_Get" looks for "God". The partner
			// must have the signature of a setter, or the function is treated as an ordinary cheat
			// further down.
			UFunction* const Partner = Function->GetOwnerClass()->FindFunctionByName( *Name.LeftChop( FCString::Strlen( GetterEnding ) ) );
			Setter = IsToggleSetter( Partner ) ? Partner : nullptr;
		}
		else if( Setter )
		{
			UFunction* const Partner = Function->GetOwnerClass()->FindFunctionByName( *( Name + GetterEnding ) );
			Getter = IsToggleGetter( Partner ) ? Partner : nullptr;
		}
		if( Setter && Getter )
		{
			// The category is looked up under the setter's name, whichever of the two functions
			// was met first.
			AddElement( MakeShared<FCheatMenuCheatToggle>( nullptr, Setter, Getter, object ), Setter->GetName() );
			// Remembers both names, so that the partner, or a base class version of either, does
			// not add the toggle a second time.
			ToggleFunctions.Append( { Setter->GetFName(), Getter->GetFName() } );
			continue;
		}

		const TSharedRef<FCheatMenuObject> Cheat = MakeShared<FCheatMenuObject>( nullptr, Function, object );
		// For a cheat named "Give" this looks for "Give_ParamFilter". It is used only if it
		// returns an FKRCheatBoardParameterFilter.
		UFunction* const FilterFunction = object->FindFunction( *FString::Printf( TEXT( "%s_ParamFilter" ), *Name ) );
		const FStructProperty* const Filter = FilterFunction ? CastField<FStructProperty>( FilterFunction->GetReturnProperty() ) : nullptr;
		if( Filter && Filter->Struct == FKRCheatBoardParameterFilter::StaticStruct() )
		{
			Cheat->ParamFilterFunction = FilterFunction;
		}
		AddElement( Cheat, Name );
	}
}

void SKRCheatBoardWidget::AddGlobalParameterFilter( UObject* object, UFunction* function )
{
	const FStructProperty* const Result = CastField<FStructProperty>( function->GetReturnProperty() );
	if( function->NumParms != 1 || !Result || Result->Struct != FKRCheatBoardGlobalParameterFilter::StaticStruct() )
	{
		return;
	}
	// Owns the memory for the call and frees it at the end of the scope. Returned points into it,
	// so the filters are copied into the maps before that.
	FStructOnScope Arguments( function );
	object->ProcessEvent( function, Arguments.GetStructMemory() );
	const auto* const Returned = Result->ContainerPtrToValuePtr<FKRCheatBoardGlobalParameterFilter>( Arguments.GetStructMemory() );
	if( Returned->Filter && Returned->BaseClassType )
	{
		// A later filter for the same class replaces the earlier one.
		mClassFilters.Add( Returned->BaseClassType, Returned->Filter );
	}
	if( Returned->Filter && Returned->BaseAssetType )
	{
		mAssetFilters.Add( Returned->BaseAssetType, Returned->Filter );
	}
}

void SKRCheatBoardWidget::AddToCategory( const FElement& element, const FString& categoryPath )
{
	// Empty parts are dropped, so "A||B" gives A and B. A path of separators alone gives no names,
	// and the element lands directly in the root menu.
	TArray<FString> Names;
	( categoryPath.IsEmpty() ? FString( TEXT( "Uncategorized" ) ) : categoryPath ).ParseIntoArray( Names, TEXT( "|" ), true );

	// Only the last part may carry a sort value, and it goes to the element, not to the category.
	// "Player|Stats:5" puts the element into Player, Stats with the sort value 5.
	FString SortValue;
	if( !Names.IsEmpty() && Names.Last().Split( TEXT( ":" ), &Names.Last(), &SortValue ) )
	{
		element->SortValue = int16( FCString::Atoi( *SortValue ) );
	}

	TSharedPtr<FCheatMenuCategory> Category = mRootMenu;
	for( const FString& Name : Names )
	{
		// Reuses a category that exists, so elements with the same path share one node.
		TSharedPtr<FCheatMenuCategory> Child = Category->FindCategory( Name );
		if( !Child )
		{
			Child = MakeShared<FCheatMenuCategory>( Category, Name );
			Category->Children.Add( Child );
		}
		Category = Child;
	}
	element->Parent = Category;
	Category->Children.Add( element );
}
