/*
 * Carries sign content between a client and the server. A client asks for signs by reference, the
 * server answers with a list of signs, and their content is fetched when the answer is written to
 * the archive. The client reads it into a map, hands each entry to its sign and tells the sign
 * subsystem that the answer is in. Edits go to the server in a separate call, which checks them
 * against the sign's present content before it applies them. Reading and writing must keep the
 * same order of fields.
 */
#include "Signs/KRSignDataRemoteCallObject.h"

#include "Buildables/KRBuildableWidgetSign.h"
#include "CoreGlobals.h"
#include "KRFiniteNumbers.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Save/KRArchiveCount.h"
#include "Serialization/MemoryWriter.h"
#include "Signs/KRSignPrefabWidget.h"
#include "Signs/KRSignSubsystem.h"
#include "Signs/KRSignTypeDescriptor.h"
#include "UObject/CoreNet.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignDataRemoteCallObject )

namespace KRSignWire
{
	/** The most bytes that the sign reference and the layout index of an entry take. */
	constexpr int32 MaxEntryHeadBytes = 14;

	/** A reference that is unknown, or names anything but a widget sign, is read as null. */
	void SerializeSign( FArchive& ar, UPackageMap& map, TObjectPtr<AKRBuildableWidgetSign>& sign )
	{
		UObject* Object = sign;
		map.SerializeObject( ar, UObject::StaticClass(), Object );
		sign = Cast<AKRBuildableWidgetSign>( Object );
	}

	template<class ValueType> void SerializeElements( FArchive& ar, TMap<FString, ValueType>& elements )
	{
		int32 Num = elements.Num();
		ar << Num;
		if( ar.IsSaving() )
		{
			for( TPair<FString, ValueType>& Element : elements )
			{
				ar << Element.Key << Element.Value;
			}
			return;
		}

		elements.Reset();
		// The name and the value of an element take at least 4 bytes each, as a string starts with
		// its length. The count is checked against that before the loop adds anything.
		const bool IsCountPossible = CheckArchiveCount( ar, Num, 2 * sizeof( int32 ) );
		for( int32 Index = 0; IsCountPossible && Index < Num && !ar.IsError(); ++Index )
		{
			FString Name;
			ValueType Value{};
			ar << Name << Value;
			elements.Add( MoveTemp( Name ), MoveTemp( Value ) );
		}
	}

	/** Serializes all that both payloads send alike, which is everything but the layout. */
	void SerializeContent( FArchive& ar, FPrefabSignData& data )
	{
		SerializeElements( ar, data.TextElementData );
		SerializeElements( ar, data.IconElementData );
		for( FLinearColor* const Color : { &data.ForegroundColor, &data.BackgroundColor, &data.AuxiliaryColor } )
		{
			ar << Color->R << Color->G << Color->B;
			// Alpha is not sent. A reader sets it to 1, and a writer leaves it as it is.
			Color->A = ar.IsLoading() ? 1.f : Color->A;
		}
		ar << data.Emissive << data.Glossiness;
	}

	TConstArrayView<TSoftClassPtr<UKRSignPrefabWidget>> GetLayouts( AKRBuildableWidgetSign* sign )
	{
		if( const UKRSignTypeDescriptor* const Type = sign ? UKRSignTypeDescriptor::GetDefaults( IKRSignInterface::Execute_GetSignTypeDescriptor( sign ) )
														   : nullptr )
		{
			return Type->GetPrefabArray();
		}
		return {};
	}

	void Write( FArchive& ar, UPackageMap& map, const FSignRPC_Data& payload )
	{
		// Signs that are no longer valid are taken out before the count is written, since the
		// reader expects exactly that many entries.
		TArray<TObjectPtr<AKRBuildableWidgetSign>> Signs = payload.Signs.FilterByPredicate(
			[]( const AKRBuildableWidgetSign* sign ) { return IsValid( sign ); } );
		uint32 Num = Signs.Num();
		ar << Num;
		for( TObjectPtr<AKRBuildableWidgetSign>& Sign : Signs )
		{
			SerializeSign( ar, map, Sign );
			if( payload.IsResponse )
			{
				FPrefabSignData Data;
				Sign->GetSignPrefabData( Data );
				// The layout travels as its index in the list of the sign's type, which is shorter
				// than a path. A layout that is not in the list goes out as INDEX_NONE and arrives
				// as an empty one.
				int32 LayoutIndex = GetLayouts( Sign ).Find( Data.PrefabLayout );
				ar << LayoutIndex;
				SerializeContent( ar, Data );
			}
		}
	}

	FPrefabSignData ReadEntry( FArchive& ar, AKRBuildableWidgetSign* sign )
	{
		FPrefabSignData Data;
		int32 LayoutIndex = INDEX_NONE;
		ar << LayoutIndex;
		if( const auto Layouts = GetLayouts( sign ); Layouts.IsValidIndex( LayoutIndex ) )
		{
			Data.PrefabLayout = Layouts[ LayoutIndex ];
		}
		// The content is read even if the sign is unknown here, because the next entry starts
		// right after it.
		SerializeContent( ar, Data );
		Data.ReceivedFromServer = true;
		return Data;
	}

	void Read( FArchive& ar, UPackageMap& map, FSignRPC_Data& out_payload )
	{
		out_payload.Signs.Reset();
		out_payload.SignToDataMap.Reset();

		uint32 Num = 0;
		ar << Num;
		const bool IsCountPossible = CheckArchiveCount( ar, Num );
		for( uint32 Index = 0; IsCountPossible && Index < Num && !ar.IsError(); ++Index )
		{
			TObjectPtr<AKRBuildableWidgetSign> Sign;
			SerializeSign( ar, map, Sign );
			if( out_payload.IsResponse )
			{
				out_payload.SignToDataMap.Add( Sign, ReadEntry( ar, Sign ) );
			}
			else if( Sign )
			{
				out_payload.Signs.Add( Sign );
			}
		}
		if( ar.IsError() )
		{
			// After an error nothing that was read is kept, so a payload is never used in part.
			out_payload = FSignRPC_Data();
		}
	}

	/** Returns the bytes that an answer needs for a sign of this content. */
	int32 MeasureEntry( FPrefabSignData& content )
	{
		// A trial write gives the size of the content, while the head is counted at its maximum.
		TArray<uint8> Bytes;
		FMemoryWriter Writer( Bytes );
		SerializeContent( Writer, content );
		return MaxEntryHeadBytes + Bytes.Num();
	}

	int32 MeasureEntryAfterEdit( FPrefabSignData content, FPrefabSignData& edit )
	{
		// The limit has to hold for the merged content and not for the edit alone, or small edits
		// could add up beyond it. The merge works on a copy, so the sign itself is unchanged.
		AKRBuildableWidgetSign::MergeTexts( content.TextElementData, edit.TextElementData );
		content.IconElementData.Append( edit.IconElementData );
		return MeasureEntry( content );
	}
}

bool FSignRPC_Data::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	// The flag comes first because the reader needs it to know whether content follows each sign.
	ar << IsResponse;
	if( ar.IsSaving() )
	{
		KRSignWire::Write( ar, *map, *this );
	}
	else
	{
		KRSignWire::Read( ar, *map, *this );
	}
	out_success = !ar.IsError();
	return out_success;
}

bool FClientSetSignData::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	KRSignWire::SerializeSign( ar, *map, Sign );
	ar << SignData.PrefabLayout;
	KRSignWire::SerializeContent( ar, SignData );
	if( ar.IsLoading() && ar.IsError() )
	{
		*this = FClientSetSignData();
	}
	out_success = !ar.IsError();
	return out_success;
}

void UKRSignDataRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRSignDataRemoteCallObject, mForceNetField_UKRSignDataRemoteCallObject, COND_InitialOnly );
}

void UKRSignDataRemoteCallObject::Server_RequestSignData_Implementation( const FSignRPC_Data& request )
{
	// All requests that arrive in one frame share the budget, so splitting a request gains
	// nothing.
	if( mAnswerFrame != GFrameCounter )
	{
		mAnswerFrame = GFrameCounter;
		mAnswerBytesInFrame = 0;
	}

	FSignRPC_Data Response;
	Response.IsResponse = true;
	TSet<const AKRBuildableWidgetSign*> Answered;
	for( AKRBuildableWidgetSign* const Sign : request.Signs )
	{
		// The budget is tested before an entry is added, so the last one may go over it. With a
		// budget of 1000 and 990 used, an entry of 50 is still taken and the next is not. A sign
		// that is named twice is answered once.
		if( mAnswerBytesInFrame < MaxAnswerBytesPerFrame && IsInPlay( Sign ) && !Answered.Contains( Sign ) )
		{
			FPrefabSignData Content;
			Sign->GetSignPrefabData( Content );
			mAnswerBytesInFrame += KRSignWire::MeasureEntry( Content );
			Answered.Add( Sign );
			Response.Signs.Add( Sign );
		}
	}
	// The answer is sent even if it is empty, because the client tells its subsystem only on
	// arrival that the request is done.
	Client_RequestSignDataResponse( Response );
}

void UKRSignDataRemoteCallObject::Client_RequestSignDataResponse_Implementation( const FSignRPC_Data& response )
{
	for( const auto& [ Sign, Received ] : response.SignToDataMap )
	{
		if( IsValid( Sign ) )
		{
			FPrefabSignData Data = Received;
			Sign->SetPrefabSignData( Data );
		}
	}
	if( AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Get( GetWorld() ) )
	{
		Subsystem->OnDataRequestAnswered();
	}
}

void UKRSignDataRemoteCallObject::Server_SetSignData_Implementation( const FClientSetSignData& edit )
{
	if( !IsInPlay( edit.Sign ) )
	{
		return;
	}
	FPrefabSignData Current;
	edit.Sign->GetSignPrefabData( Current );
	FPrefabSignData Data = edit.SignData;
	if( !AreNumbersFinite( Data.ForegroundColor, Data.BackgroundColor, Data.AuxiliaryColor, Data.Emissive, Data.Glossiness )
		|| KRSignWire::MeasureEntryAfterEdit( Current, Data ) > MaxEntryBytes )
	{
		UE_LOG( LogSigns, Log, TEXT( "An edit of the sign '%s' is ignored: it is too large, or has a number that is not finite." ), *edit.Sign->GetName() );
		return;
	}

	// A sign that is saved without a layout counts as new at the next load, and would get the default texts.
	// A path with a sub-path names no class, and could be megabytes long without adding to the sign's entry in an answer.
	if( Data.PrefabLayout.IsNull() || !Data.PrefabLayout.ToSoftObjectPath().GetSubPathString().IsEmpty() )
	{
		Data.PrefabLayout = Current.PrefabLayout;
	}
	edit.Sign->SetPrefabSignData( Data );
}
