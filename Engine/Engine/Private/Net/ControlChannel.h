#pragma once

#include "Engine/Channel.h"
#include "Net/NetResult.h"

/** The messages that the two ends exchange outside of the actor channels. */
enum class ENetMessage : uint8
{
	// In the order of a login:
	Hello, // client: its version, and a token if it asks for encryption
	EncryptionAck, // server: the connection is encrypted from now on, with the key that belongs to the token
	Challenge, // server: asks the client to log in
	Login, // client: the player's id and the URL that he asks for
	Welcome, // server: the name of the map
	NetSpeed, // client: how many bytes per second it wants to receive
	Join, // client: it has loaded the map
	Failure, // server: why the login has failed

	Paths, // the paths of objects, with the GUIDs that stand for them
	LevelVisible, // client: it has loaded or unloaded a level
	Destroyed, // server: an actor of the map was destroyed

	MAX
};

/** The first channel of each connection, which exists as long as the connection. It carries the login and the messages that concern no single actor. */
class UControlChannel final : public UChannel
{
public:
	UControlChannel(UNetConnection* InConnection, int32 InChIndex)
		: UChannel(InConnection, InChIndex, true)
	{}

	FOutBunch MakeMessage(ENetMessage Message);
	template<typename... Types> void Send(ENetMessage Message, Types... Values)
	{
		FOutBunch Bunch = MakeMessage(Message);
		(void)(static_cast<FArchive&>(Bunch) << ... << Values);
		SendBunch(Bunch);
	}
	/** Sends Challenge; the login goes on with the client's answer. */
	void SendChallenge();

protected:
	virtual void ReceivedBunch(FInBunch& Bunch) override;

private:
	void ReceivedFromClient(ENetMessage Message, FInBunch& Bunch);
	void ReceivedFromServer(ENetMessage Message, FInBunch& Bunch);
	void ReceivedHello(FInBunch& Bunch);
	void ReceivedLogin(FInBunch& Bunch);
	/** Lets the client load the map, or refuses it if there is an error. */
	void AnswerLogin(const FString& Error);
	void ReceivedJoin();
	void Refuse(ENetCloseResult Result, const FString& Reason);
};
